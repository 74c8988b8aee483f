/*
 * Renders the form for a bot's name, platform fields, prompt and reply model. It keeps no state: a
 * change goes up through `onEdit` as a patch and comes back in the `plugin` prop, so the caller
 * must merge patches into what it passes down. The platform fields are built from the descriptor's
 * `configSchema`, so a platform without a descriptor gets none. The model list comes from the
 * provider store, and a chosen model travels as one string that joins the provider's id and the
 * model's.
 */
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import type {
  PluginConfigField,
  PluginInstance,
  PluginPatch,
  PluginProviderDescriptor,
} from '#shared/services/bots.ts'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { getBotFolder } from '../../../lib/bots/bot-folders.ts'
import { fileFailure } from '../../../locales/file-failure.ts'
import { shownProviderName } from '../../../stores/provider/shown-name.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { Combobox } from '../../ui/Combobox.tsx'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'
import { PasswordInput } from '../../ui/PasswordInput.tsx'
import { Textarea } from '../../ui/Textarea.tsx'
import { enabledModels, toOption } from '../model/model-choices.tsx'

/**
 * `plugin` is expected to include the unsaved edits, since the inputs show exactly what it holds.
 * `onEdit` gets only the changed top-level properties.
 */
interface PluginFieldsProps {
  plugin: PluginInstance
  descriptor: PluginProviderDescriptor | undefined
  onEdit(patch: PluginPatch): void
}

/** The bot's name, the fields that its platform needs, its prompt, and the model that answers. */
export function PluginFields({ plugin, descriptor, onEdit }: PluginFieldsProps) {
  const { t } = useTranslation('settings', { keyPrefix: 'plugin' })
  const { name, config, userSystemPrompt } = plugin
  return (
    <div className="ui-form">
      <Field label={t('botName')}>
        {(control) => (
          <Input
            {...control}
            value={name}
            placeholder={descriptor?.displayName ?? 'Plugin'}
            onChange={({ target }) => onEdit({ name: target.value })}
          />
        )}
      </Field>
      {descriptor?.configSchema.map((field) => (
        <Field key={field.key} label={<ConfigLabel field={field} />}>
          {(control) => {
            // Only 'secret' fields get the password input; other types are plain text. Below, the
            // patch repeats the whole `config`, because the caller replaces it as one value: with
            // `{ a: '1', b: '2' }`, typing 3 into `a` has to send `{ a: '3', b: '2' }`, or `b`
            // would be lost.
            const Control = field.type === 'secret' ? PasswordInput : Input
            return (
              <Control
                {...control}
                spellCheck={false}
                aria-required={field.required}
                value={config[field.key] ?? ''}
                placeholder={field.placeholder}
                onChange={({ target }: { target: { value: string } }) =>
                  onEdit({ config: { ...config, [field.key]: target.value } })
                }
              />
            )
          }}
        </Field>
      ))}
      <Field label={t('systemPrompt')} description={<BotFolder id={plugin.id} />}>
        {(control) => (
          <Textarea
            {...control}
            value={userSystemPrompt}
            placeholder={t('systemPromptPlaceholder')}
            onChange={({ target }) => onEdit({ userSystemPrompt: target.value })}
          />
        )}
      </Field>
      <ReplyModel plugin={plugin} onEdit={onEdit} />
    </div>
  )
}

/** The folder in which the bot's owner puts what all of its chats may know. */
function BotFolder({ id }: { id: string }) {
  const { t } = useTranslation('settings', { keyPrefix: 'plugin' })
  const folder = getBotFolder(id)
  // Without a folder to show, the prompt field goes without this description.
  if (!folder) return null
  const open = async () => {
    // The folder is made here if there is none yet: otherwise the bot's first conversation makes it.
    await ipcClient.invoke('FsService.makeDir', { path: folder })
    // A failure to open arrives as the call's result and not as an exception, so it has to be
    // checked here to be seen by the user.
    const failure = await ipcClient.invoke('ShellService.openLocalPath', folder)
    if (failure) toast.error(fileFailure(failure))
  }
  return (
    <>
      {t('folder')}{' '}
      <button type="button" className="bot-folder" title={t('openFolder')} onClick={() => void open()}>
        {folder}
      </button>
    </>
  )
}

/** Fields for which the application has no text show the platform's own name. */
function ConfigLabel({ field: { key, label, required } }: { field: PluginConfigField }) {
  const { t, i18n } = useTranslation('settings')
  // Asked beforehand because i18next by default returns the key itself for a missing text, which
  // would put a raw key in the label. The asterisk below is hidden from screen readers, as the
  // input already carries `aria-required`.
  const hasText = i18n.exists(label, { ns: 'settings' })
  return (
    <>
      {hasText ? t(label as 'plugin.feishu.appId') : <code>{key}</code>}
      {required && <b aria-hidden> *</b>}
    </>
  )
}

/** Takes the maker and the date off a model's id. */
const shortenId = (id: string) => id.replace(/^.*\//, '').replace(/-\d{8}$/, '')

/** Stands between the provider's id, which never holds a colon, and the model's. */
const SEPARATOR = '::'
const DEFAULT = ''

/**
 * Offers the enabled models grouped by provider, plus an entry for the default. The provider and
 * the model are one choice and are set or cleared together. Where space is short, the model's id
 * is cut: 'maker/chat-12345678' becomes 'chat', as everything up to the last slash goes, and so
 * does a final dash with eight digits.
 */
function ReplyModel({ plugin, onEdit }: Pick<PluginFieldsProps, 'plugin' | 'onEdit'>) {
  const { t } = useTranslation('settings')
  const providers = useProviderStore((state) => state.providers)
  const { providerId, model } = plugin
  // Providers that are switched off or have no enabled model are left out, so no heading stands
  // without options. `label` and `value` come after the spread of `toOption` because they must
  // override what it sets; the provider's id in `value` keeps equal model ids of two providers
  // apart.
  const groups = providers
    .filter((provider) => provider.enabled && enabledModels(provider).length > 0)
    .map((provider) => ({
      heading: shownProviderName(provider),
      options: enabledModels(provider).map((choice) => ({
        ...toOption(choice, provider),
        // Models without a name of their own show a shortened id, since the list has little room.
        ...(choice.name === choice.id && { label: shortenId(choice.id) }),
        value: provider.id + SEPARATOR + choice.id,
      })),
    }))
  const choose = (value: string) => {
    // Only the first separator divides the two ids, and the rest is joined again, so a model's id
    // may contain the separator: 'p1::org::chat' gives the provider 'p1' and the model
    // 'org::chat'.
    const [chosen, ...rest] = value.split(SEPARATOR)
    // Null, unlike a property left out of the patch, overrides the stored choice when the patch is
    // merged.
    onEdit(value ? { providerId: chosen, model: rest.join(SEPARATOR) } : { providerId: null, model: null })
  }
  return (
    <Field label={t('plugin.model')} description={t('plugin.modelHint')}>
      {(control) => (
        <Combobox
          {...control}
          className={model ? undefined : 'text-ink-faint!'}
          value={providerId && model ? providerId + SEPARATOR + model : DEFAULT}
          placeholder={model ? shortenId(model) : t('plugin.modelDefault')}
          searchLabel={t('provider.searchModels')}
          emptyText={t('provider.noMatchResults')}
          onValueChange={choose}
          options={[{ value: DEFAULT, label: t('plugin.modelDefault') }, ...groups]}
        />
      )}
    </Field>
  )
}

/*
 * Edits the settings of one bot. The panel lays the unsaved edits over the stored bot and gives
 * the result to the form, while the enabled switch, the status line and the removal work on the
 * stored bot. Text edits go to `pluginEdits` and wait there to be stored; the feature, tool and
 * permission switches take the same path but ask for saving at once. The merge is shallow, so a
 * patch for a nested object has to carry that object whole.
 */
import type { TFunction } from 'i18next'
import { Shield, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { PluginFeatures, PluginInstance, PluginPatch, PluginPermissions } from '#shared/services/bots.ts'
import { getBotFolder } from '../../../lib/bots/bot-folders.ts'
import { removeBot } from '../../../lib/bots/remove-bot.ts'
import {
  DEFAULT_PLUGIN_FEATURES,
  DEFAULT_PLUGIN_PERMISSIONS,
  usePluginStore,
} from '../../../stores/bot-store.ts'
import { PluginIcon } from '../../bots/PluginIcon.tsx'
import { Button } from '../../ui/Button.tsx'
import { confirm } from '../../ui/confirm.ts'
import { Switch } from '../../ui/Switch.tsx'
import { changePlugin, pluginEdits } from './edits.ts'
import { PluginConversations } from './PluginConversations.tsx'
import { PluginFields } from './PluginFields.tsx'
import { ReadPaths } from './ReadPaths.tsx'
import { StatusLine } from './StatusLine.tsx'
import { SwitchRow } from './SwitchRow.tsx'

/**
 * `satisfies` checks the names against PluginFeatures and still keeps them as literals, which
 * index `features` and serve as translation keys: 'autoStart' also needs a text under
 * 'autoStartDesc'.
 */
const FEATURES = ['autoReply', 'streamingReply', 'autoStart'] satisfies (keyof PluginFeatures)[]
/**
 * `allowReadHome` is left out because it has a row of its own, with the list of readable folders
 * depending on it.
 */
const PERMISSIONS = ['allowShell', 'allowWriteOutside', 'allowSubAgents'] as const

/** Keeps what is typed in its own state, whatever the store makes of it, so it needs the bot's id as its key. */
export function PluginConfigPanel({ plugin: stored }: { plugin: PluginInstance }) {
  const { t } = useTranslation('settings', { keyPrefix: 'plugin' })
  const { id, type, builtin, enabled } = stored
  const descriptor = usePluginStore((state) => state.getDescriptor(type))
  // Read once, when the panel mounts: edits that were not yet stored when the user left this bot
  // show up again on return.
  const [typed, setTyped] = useState(() => pluginEdits.getUnsaved(id))
  // Typed values win over stored ones, one top-level property at a time. A typed `config`
  // therefore replaces the stored `config` entirely instead of being merged into it.
  const plugin = { ...stored, ...typed } as PluginInstance
  // While the name field is empty, the heading falls back to the platform's name.
  const name = plugin.name || descriptor?.displayName

  const edit = (patch: PluginPatch) => {
    // The local state makes the input show the change right away; the line after it records the
    // same patch for storing.
    setTyped({ ...typed, ...patch })
    pluginEdits.edit(id, patch)
  }
  /** Switches are stored at once, since a permission that is taken back may be in use right now. */
  const turn = (patch: PluginPatch) => {
    // The edit has to be recorded first: `save` gets only the id, so the patch can't reach it any
    // other way.
    edit(patch)
    void pluginEdits.save(id)
  }
  // The streaming switch is offered only if the platform's descriptor says that it can stream, so
  // it is also missing when there is no descriptor.
  const offered = FEATURES.filter((name) => name !== 'streamingReply' || descriptor?.canStream)
  // The defaults lie underneath, so a setting that the bot has no entry for still gives its switch
  // a definite value.
  const features = { ...DEFAULT_PLUGIN_FEATURES, ...plugin.features }
  const permissions = { ...DEFAULT_PLUGIN_PERMISSIONS, ...plugin.permissions }
  // Completes a change to the full set before passing it on. `permit({ allowShell: true })` sends
  // the other permissions and the readable folders along, as they would otherwise be lost in the
  // shallow merge. This is also why the folder list survives while `allowReadHome` is on and the
  // list is hidden.
  const permit = (change: Partial<PluginPermissions>) => turn({ permissions: { ...permissions, ...change } })

  return (
    <section className="config" aria-label={name}>
      <header>
        <PluginIcon icon={descriptor?.icon} size={24} />
        <div className="min-w-0 flex-1">
          <h3 className="truncate">{name}</h3>
          <small className="truncate">{descriptor ? t(`describe.${descriptor.type}`) : type}</small>
        </div>
        <Switch
          aria-label={t('enabled')}
          checked={enabled}
          onCheckedChange={(isOn) => void changePlugin(id, { enabled: isOn })}
        />
      </header>
      <div className="config-body bot">
        <PluginFields plugin={plugin} descriptor={descriptor} onEdit={edit} />

        <Section title={t('features')}>
          {offered.map((name) => (
            <SwitchRow
              key={name}
              name={t(name)}
              description={t(`${name}Desc`)}
              checked={features[name]}
              onCheckedChange={(isOn) => turn({ features: { ...features, [name]: isOn } })}
            />
          ))}
        </Section>

        {descriptor && (
          <Section title={t('tools')} isWide>
            {descriptor.tools.map((name) => (
              <SwitchRow
                key={name}
                name={<code>{name}</code>}
                description={t(`toolsDesc.${name as 'PluginSendMessage'}`)}
                checked={plugin.tools?.[name] !== false}
                onCheckedChange={(isOn) => turn({ tools: { ...plugin.tools, [name]: isOn } })}
              />
            ))}
          </Section>
        )}

        <Section icon={<Shield aria-hidden />} title={t('security')}>
          <SwitchRow
            name={t('allowReadHome')}
            description={t('allowReadHomeDesc')}
            checked={permissions.allowReadHome}
            onCheckedChange={(allowReadHome) => permit({ allowReadHome })}
          />
          {!permissions.allowReadHome && (
            <ReadPaths
              paths={permissions.readablePathPrefixes}
              onChange={(readablePathPrefixes) => permit({ readablePathPrefixes })}
            />
          )}
          {PERMISSIONS.map((name) => (
            <SwitchRow
              key={name}
              name={t(name)}
              description={t(`${name}Desc`)}
              tone={name === 'allowSubAgents' ? undefined : 'warning'}
              checked={permissions[name]}
              onCheckedChange={(isOn) => permit({ [name]: isOn })}
            />
          ))}
        </Section>

        <StatusLine plugin={stored} />
        <PluginConversations pluginId={id} />
        {!builtin && (
          <div className="bot-remove">
            <Button icon={<Trash2 aria-hidden />} onClick={() => void remove(stored, t)}>
              {t('remove')}
            </Button>
          </div>
        )}
      </div>
    </section>
  )
}

interface SectionProps {
  icon?: ReactNode
  title: string
  /** Lays the switches out in two columns, so that all are seen at once. */
  isWide?: boolean
  children: ReactNode
}

/**
 * `isWide || undefined` leaves the attribute out for a narrow section. A plain `false` would be
 * rendered as `data-wide="false"`, which a selector for the bare attribute would still match.
 */
const Section = ({ icon, title, isWide, children }: SectionProps) => (
  <section aria-label={title} className="ui-form" data-wide={isWide || undefined}>
    <h4>
      {icon}
      {title}
    </h4>
    <div className={isWide ? 'bot-tools' : 'switches'}>{children}</div>
  </section>
)

/**
 * Takes the stored bot, so the question names it as it was last stored and not as it is being
 * typed. A failed removal ends in a toast, not in a rejection.
 */
async function remove({ id, name }: PluginInstance, t: TFunction<'settings', 'plugin'>): Promise<void> {
  const question = {
    title: t('removeConfirm', { name }),
    description: t('removeConfirmDesc', { folder: getBotFolder(id) }),
  }
  // Declining ends here, before anything is touched, so the unsaved edits stay as they are.
  if (!(await confirm({ ...question, variant: 'destructive', confirmLabel: t('remove') }))) return
  pluginEdits.forget(id)
  try {
    await removeBot(id)
    toast.success(t('removed'))
  } catch (error) {
    toast.error(errorMessage(error))
  }
}

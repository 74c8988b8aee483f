/*
 * Puts together the settings of one provider: a header, the part about its connection, and its
 * models. The parts get the record as a prop and write their edits to the store, and the parent
 * then passes the new record down. How the provider signs in decides which fields the connection
 * part shows. A provider without a `builtinId` can also be deleted and switched to another wire
 * format.
 */
import { Trash2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { findPreset } from '../../../stores/provider/presets.ts'
import { canAnswer } from '../../../stores/provider/readiness.ts'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { shownProviderName } from '../../../stores/provider/shown-name.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { ProviderIcon } from '../../models/icons/ModelIcon.tsx'
import { IconButton } from '../../ui/Button.tsx'
import { confirm } from '../../ui/confirm.ts'
import { Field } from '../../ui/Field.tsx'
import { Select } from '../../ui/Select.tsx'
import { Switch } from '../../ui/Switch.tsx'
import { ChannelSection } from '../sign-in/ChannelSection.tsx'
import { OAuthSection } from '../sign-in/OAuthSection.tsx'
import { OAuthSettings } from '../sign-in/OAuthSettings.tsx'
import { QuotaBox } from '../sign-in/QuotaBox.tsx'
import { reportsQuota } from '../sign-in/quota-keys.ts'
import { AddressField } from './AddressField.tsx'
import { ConnectionCheck } from './ConnectionCheck.tsx'
import { adoptProvider } from './connection/adopt-provider.ts'
import { KeyField } from './KeyField.tsx'
import { ModelList } from './ModelList.tsx'
import { useWireFormats } from './wire-formats.ts'

/** Everything about one provider. Each edit is in the store at once; there is nothing to save. */
export function ProviderConfigPanel({ provider }: { provider: ProviderRecord }) {
  return (
    <section className="config" aria-label={shownProviderName(provider)}>
      <Header provider={provider} />
      <div className="config-body">
        {/* The `key` resets this part when another provider is chosen, and with it what was half done, such as an API key
           that is shown. */}
        <Connection key={provider.id} provider={provider} />
        <ModelList provider={provider} />
      </div>
    </section>
  )
}

function Header({ provider }: { provider: ProviderRecord }) {
  const { t } = useTranslation('settings')
  const { t: common } = useTranslation('common')
  const { id, type, enabled, builtinId } = provider
  const name = shownProviderName(provider)

  const remove = async () => {
    const title = t('provider.deleteConfirm', { name })
    // Nothing is removed until the user agrees. The `id` was taken before the question, so the
    // provider that the question names is the one that goes, even if another is selected
    // meanwhile.
    const isSure = await confirm({ title, variant: 'destructive', confirmLabel: common('action.delete') })
    if (isSure) useProviderStore.getState().removeProvider(id)
  }
  // Switching a provider on can also make it the one in use, while switching it off only changes
  // the flag. `enabled` is the value from before the click, so `!enabled` means that the provider
  // has just been switched on.
  const toggle = () => {
    useProviderStore.getState().toggleProviderEnabled(id)
    // Comes after the toggle, and `adoptProvider` reads the store itself, so it finds the provider
    // already on. If the provider in use can still answer, that one stays chosen.
    if (!enabled && canAnswer(provider)) void adoptProvider(id)
  }

  return (
    <header>
      <ProviderIcon builtinId={builtinId} size={24} />
      <div className="min-w-0 flex-1">
        <h3 className="truncate">{name}</h3>
        <small>{type === 'openai-chat' ? t('provider.openaiChatCompat') : FORMAT_NAMES[type]}</small>
      </div>
      {!builtinId && <IconButton label={common('action.delete')} icon={<Trash2 />} onClick={remove} />}
      <Switch aria-label={t('provider.enabled')} checked={enabled} onCheckedChange={toggle} />
    </header>
  )
}

/**
 * Shown as they are in every language. 'openai-chat' has no entry because the header translates
 * its text, so a further wire format needs either an entry here or a case there.
 */
const FORMAT_NAMES = { anthropic: 'Anthropic Messages API', 'openai-responses': 'OpenAI Responses API' }

/**
 * Must be given a `key` by its parent, since the fields inside hold state that belongs to a single
 * provider.
 */
function Connection({ provider }: { provider: ProviderRecord }) {
  const { t } = useTranslation('settings')
  const formats = useWireFormats()
  // Without a preset, the key field gets no page for a key and the address field no standard
  // address.
  const preset = findPreset(provider.builtinId)
  // A record without `authMode` counts as one that takes an API key. The three modes exclude each
  // other, so only one kind of sign-in is shown; the quota, the address and the check of the
  // connection don't depend on the mode here.
  const { authMode = 'apiKey' } = provider
  return (
    <div className="ui-form">
      {authMode === 'apiKey' && <KeyField provider={provider} keyPage={preset?.apiKeyUrl} />}
      {authMode === 'oauth' && <OAuthSection provider={provider} />}
      {reportsQuota(provider) && <QuotaBox provider={provider} />}
      {authMode === 'oauth' && !provider.ui?.hideOAuthSettings && <OAuthSettings provider={provider} />}
      {authMode === 'channel' && <ChannelSection provider={provider} />}
      <AddressField provider={provider} standard={preset?.defaultBaseUrl} />
      <ConnectionCheck provider={provider} />
      {!provider.builtinId && (
        <Field label={t('provider.protocolType')}>
          {(control) => (
            <Select
              {...control}
              value={provider.type}
              onValueChange={(type) => useProviderStore.getState().updateProvider(provider.id, { type })}
              options={formats}
            />
          )}
        </Field>
      )}
    </div>
  )
}

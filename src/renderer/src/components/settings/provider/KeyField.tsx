/*
 * Shows the field for a provider's API key and writes what is typed straight to the provider
 * store, so the text in the field is always the stored key. A ref remembers that the user typed
 * here; when the field goes away, the effect's cleanup looks the provider up again and adopts it
 * if it can answer. Beside the field, a button opens the page for getting a key, as long as the
 * provider needs one and the address is known.
 */
import { ExternalLink } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { openOutside } from '../../../lib/open-outside.ts'
import { findProvider } from '../../../stores/provider/choices.ts'
import { canAnswer, isBrokenKey, isKnownAddress } from '../../../stores/provider/readiness.ts'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Field } from '../../ui/Field.tsx'
import { PasswordInput } from '../../ui/PasswordInput.tsx'
import { adoptProvider } from './connection/adopt-provider.ts'

interface KeyFieldProps {
  provider: ProviderRecord
  /** Where the user gets a key. */
  keyPage: string | undefined
}

export function KeyField({ provider: { id, apiKey, requiresApiKey }, keyPage }: KeyFieldProps) {
  const { t } = useTranslation('settings')
  // Never set back to false, so it belongs to one provider: the `key` on `Connection` mounts a new
  // field for each. A ref also stays readable in the cleanup, which would see only the first
  // render's value of a state.
  const isTyped = useRef(false)
  // A user who types a key and goes back to the conversation expects an answer, even without a check of the connection.
  useEffect(
    () => () => {
      // The effect keeps the `provider` prop of an early render, whose key is from before the
      // typing, so the record is read again here. A provider removed meanwhile isn't found and
      // isn't adopted.
      const provider = findProvider(useProviderStore.getState(), id)
      if (isTyped.current && provider && canAnswer(provider)) void adoptProvider(id)
    },
    [id],
  )
  return (
    <Field label={t('provider.apiKey')} error={isBrokenKey(apiKey) && t('connection.brokenKey')}>
      {(control) => (
        <div className="flex flex-wrap gap-2">
          <PasswordInput
            {...control}
            className="w-auto min-w-40 flex-1"
            autoFocus={useUIStore.getState().settingsItem === id}
            value={apiKey}
            placeholder={t('provider.apiKeyPlaceholder')}
            // Copied from a web page, a key often comes with the blanks around it.
            onChange={({ target }) => {
              isTyped.current = true
              useProviderStore.getState().updateProvider(id, { apiKey: target.value.trim() })
            }}
          />
          {requiresApiKey !== false && keyPage && isKnownAddress(keyPage) && (
            <Button variant="ghost" onClick={() => void openOutside(keyPage)}>
              <span className="flex items-center gap-1.5">
                {t('provider.getApiKey')}
                <ExternalLink aria-hidden />
              </span>
            </Button>
          )}
        </div>
      )}
    </Field>
  )
}

import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { hasAddress, isKnownAddress, isSignedIn, isWebAddress } from '../../../stores/provider/readiness.ts'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { shownProviderName } from '../../../stores/provider/shown-name.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'
import { standardAddress } from './wire-formats.ts'

interface AddressFieldProps {
  provider: ProviderRecord
  /** The address that the provider's preset names. */
  standard: string | undefined
}

export function AddressField({ provider, standard = standardAddress(provider.type) }: AddressFieldProps) {
  const { t } = useTranslation('settings')
  const [isTyping, setTyping] = useState(false)
  const { id, baseUrl } = provider
  const problem = hasAddress(provider)
    ? undefined
    : t(isWebAddress(baseUrl) || !baseUrl.trim() ? 'provider.addressMissing' : 'provider.incompleteAddress', {
        service: shownProviderName(provider),
      })
  const isKnown = standard !== '' && isKnownAddress(standard)
  // A preset whose address is only an example shows an empty field, so that the user sees what is missing.
  const value = !isKnown && baseUrl === standard ? '' : baseUrl
  // A provider that nobody has begun to set up shows no error.
  const hasBegun = value !== '' || isSignedIn(provider)
  return (
    <Field
      label={t('provider.proxyUrl')}
      description={problem ?? t('provider.proxyUrlHint')}
      error={!isTyping && hasBegun && problem}
    >
      {(control) => (
        <Input
          {...control}
          value={value}
          placeholder={isKnown ? standard : t('provider.baseUrlPlaceholder')}
          spellCheck={false}
          onFocus={() => setTyping(true)}
          onBlur={() => setTyping(false)}
          onChange={({ target }) => useProviderStore.getState().updateProvider(id, { baseUrl: target.value })}
        />
      )}
    </Field>
  )
}

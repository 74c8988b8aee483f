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
  /** That of the preset. */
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
  // The user is to see that the address is still missing.
  const value = !isKnown && baseUrl === standard ? '' : baseUrl
  // Nothing is wrong with what nobody has begun to fill in.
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

import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { hasAddress, isKnownAddress, isWebAddress } from '../../../stores/provider/readiness.ts'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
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
  const { id, name, baseUrl } = provider
  const problem = hasAddress(provider)
    ? undefined
    : t(isWebAddress(baseUrl) || !baseUrl.trim() ? 'provider.addressMissing' : 'provider.incompleteAddress', {
        service: name,
      })
  const isKnown = standard !== '' && isKnownAddress(standard)
  return (
    <Field
      label={t('provider.proxyUrl')}
      description={t('provider.proxyUrlHint')}
      error={!isTyping && problem}
    >
      {(control) => (
        <Input
          {...control}
          // The user is to see that the address is still missing.
          value={!isKnown && baseUrl === standard ? '' : baseUrl}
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

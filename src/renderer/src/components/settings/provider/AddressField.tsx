import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { useProviderStore } from '../../../stores/provider-store.ts'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'
import { isKnownAddress, isWebAddress } from './provider-status.ts'

interface AddressFieldProps {
  provider: ProviderRecord
  /** That of the preset. */
  standard: string | undefined
}

export function AddressField({ provider: { id, baseUrl }, standard }: AddressFieldProps) {
  const { t } = useTranslation('settings')
  const [isTyping, setTyping] = useState(false)
  const isWrong = !isTyping && baseUrl.trim() !== '' && !isWebAddress(baseUrl)
  // The user is to see that the address is still missing.
  const isUnknown = baseUrl === standard && !isKnownAddress(baseUrl)
  return (
    <Field
      label={t('provider.proxyUrl')}
      description={t('provider.proxyUrlHint')}
      error={isWrong && t('provider.incompleteAddress')}
    >
      {(control) => (
        <Input
          {...control}
          value={isUnknown ? '' : baseUrl}
          placeholder={standard || t('provider.baseUrlPlaceholder')}
          spellCheck={false}
          onFocus={() => setTyping(true)}
          onBlur={() => setTyping(false)}
          onChange={({ target }) => useProviderStore.getState().updateProvider(id, { baseUrl: target.value })}
        />
      )}
    </Field>
  )
}

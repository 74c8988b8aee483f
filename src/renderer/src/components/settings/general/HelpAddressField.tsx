/*
 * Edits the help address straight in the settings store, and reports an unusable one only after
 * the user has left the field.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { readOutsideAddress } from '../../../lib/open-outside.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'

export function HelpAddressField() {
  const { t } = useTranslation('settings')
  const address = useSettingsStore((state) => state.helpAddress)
  const [isTyping, setTyping] = useState(false)
  // Blank counts as usable, since the address is optional. The check trims, while the store keeps
  // the text exactly as typed.
  const isUsable = isTyping || !address.trim() || readOutsideAddress(address.trim())
  return (
    <Field
      label={t('general.helpAddress')}
      description={t('general.helpAddressDesc')}
      error={!isUsable && t('general.helpAddressInvalid')}
    >
      {(control) => (
        <Input
          {...control}
          value={address}
          placeholder="https://"
          onChange={({ target }) => {
            // Hides the error during typing, when a half-written address is bound to fail.
            setTyping(true)
            useSettingsStore.getState().updateSettings({ helpAddress: target.value })
          }}
          onBlur={() => setTyping(false)}
        />
      )}
    </Field>
  )
}

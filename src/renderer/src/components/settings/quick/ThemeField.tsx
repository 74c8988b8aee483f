/*
 * Offers light, dark and system as themes in a select, showing the current one from the theme
 * context and passing a new choice on to the settings store and the theme provider.
 */
import { useTranslation } from 'react-i18next'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { Field } from '../../ui/Field.tsx'
import { Select } from '../../ui/Select.tsx'
import { chooseTheme, useTheme } from '../../ui/ThemeProvider.tsx'

export function ThemeField() {
  const { t } = useTranslation('settings')
  const { theme } = useTheme()
  return (
    <Field label={t('dialog.theme')}>
      {(control) => (
        <Select
          {...control}
          value={theme}
          onValueChange={(next) => {
            // The displayed value comes from useTheme rather than from the settings store, so the
            // choice is handed to both.
            useSettingsStore.getState().updateSettings({ theme: next })
            chooseTheme(next)
          }}
          options={[
            { value: 'light', label: t('general.light') },
            { value: 'dark', label: t('general.dark') },
            { value: 'system', label: t('general.system') },
          ]}
        />
      )}
    </Field>
  )
}

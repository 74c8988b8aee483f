/*
 * Offers the choice of language and theme. Both fields save to the settings store, but the
 * language is also read from there, while the theme shown is the one of the theme provider.
 */
import { useTranslation } from 'react-i18next'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { Field } from '../../ui/Field.tsx'
import { Select } from '../../ui/Select.tsx'
import { useTheme } from '../../ui/ThemeProvider.tsx'

export function LanguageField() {
  const { t } = useTranslation('settings')
  const language = useSettingsStore((state) => state.language)
  return (
    <Field label={t('general.language')} description={t('general.languageDesc')}>
      {(control) => (
        <Select
          {...control}
          value={language}
          options={[
            { value: 'zh', label: t('general.chinese') },
            { value: 'en', label: t('general.english') },
          ]}
          onValueChange={(chosen) => useSettingsStore.getState().updateSettings({ language: chosen })}
        />
      )}
    </Field>
  )
}

/**
 * Takes its texts as props, so the caller decides on the label and whether there is a description
 * at all.
 */
export function ThemeField({ label, description }: { label: string; description?: string }) {
  const { t } = useTranslation('settings')
  const { theme, setTheme } = useTheme()
  return (
    <Field label={label} description={description}>
      {(control) => (
        <Select
          {...control}
          value={theme}
          options={[
            { value: 'light', label: t('general.light') },
            { value: 'dark', label: t('general.dark') },
            { value: 'system', label: t('general.system') },
          ]}
          onValueChange={(chosen) => {
            // Both calls are needed: the provider changes the theme in use, and the store keeps
            // the choice among the settings, where a reset reads it. With only one of them the two
            // would disagree.
            setTheme(chosen)
            useSettingsStore.getState().updateSettings({ theme: chosen })
          }}
        />
      )}
    </Field>
  )
}

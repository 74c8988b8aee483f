import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { INITIAL_SETTINGS, useSettingsStore } from '../../../stores/settings-store.ts'
import { Button } from '../../ui/Button.tsx'
import { confirm } from '../../ui/confirm.ts'
import { useTheme } from '../../ui/ThemeProvider.tsx'

/** Language, switches, keys and the providers stay as they are. */
export function ResetButton() {
  const { t } = useTranslation('settings')
  const { setTheme } = useTheme()
  const reset = async () => {
    if (!(await confirm({ title: t('general.resetConfirm'), variant: 'destructive' }))) return
    const { provider, baseUrl, model, fastModel, maxTokens, temperature, systemPrompt, theme } =
      INITIAL_SETTINGS
    useSettingsStore
      .getState()
      .updateSettings({ provider, baseUrl, model, fastModel, maxTokens, temperature, systemPrompt, theme })
    setTheme(theme)
    toast.success(t('general.resetDone'))
  }
  return <Button onClick={() => void reset()}>{t('general.resetDefault')}</Button>
}

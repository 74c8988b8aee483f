/*
 * Resets the settings after a confirmation and brings the visible theme in line with them.
 */
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { Button } from '../../ui/Button.tsx'
import { confirm } from '../../ui/confirm.ts'
import { useTheme } from '../../ui/ThemeProvider.tsx'

export function ResetButton() {
  const { t } = useTranslation('settings')
  const { setTheme } = useTheme()
  const reset = async () => {
    const isSure = await confirm({
      title: t('general.resetConfirm'),
      variant: 'destructive',
      confirmLabel: t('general.reset'),
    })
    if (!isSure) return
    useSettingsStore.getState().resetSettings()
    // The theme provider holds its own theme, so it must be told. The state is read afresh after
    // the reset; read earlier, it would give the old theme.
    setTheme(useSettingsStore.getState().theme)
    toast.success(t('general.resetDone'))
  }
  return <Button onClick={() => void reset()}>{t('general.resetDefault')}</Button>
}

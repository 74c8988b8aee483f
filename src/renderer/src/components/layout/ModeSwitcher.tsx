/*
 * Lets the user switch the work mode with a segmented control. The value shown comes from the UI
 * store, but a choice goes to the conversation through `chooseMode`, so the control moves on when
 * the UI store has taken over the new mode.
 */
import { useTranslation } from 'react-i18next'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { focusComposer } from '../chat/composer/composer-field.ts'
import { nameKeys } from '../ui/command-key.ts'
import { SegmentedControl } from '../ui/RadioGroup.tsx'
import { chooseMode } from './choose-mode.ts'
import { shownModes } from './modes.ts'

export function ModeSwitcher() {
  const { t } = useTranslation(['common', 'settings'])
  const mode = useUIStore((state) => state.mode)
  const devMode = useSettingsStore((state) => state.devMode)
  return (
    <SegmentedControl
      aria-label={t('settings:shortcuts.switchMode')}
      value={mode}
      onValueChange={(chosen) => {
        // Comes before the focus check, so the mode is already chosen when the composer gets the
        // focus in a later task.
        chooseMode(chosen)
        // After a click the user writes next; with the arrow keys the focus stays here.
        if (!document.activeElement?.matches('[type=radio]:focus-visible')) setTimeout(focusComposer)
      }}
      options={shownModes(devMode).map(({ value, labelKey, icon: Icon }, index) => ({
        value,
        label: t(labelKey),
        icon: <Icon aria-hidden />,
        hint: nameKeys(`${t(labelKey)} (Ctrl+${index + 1})`),
      }))}
    />
  )
}

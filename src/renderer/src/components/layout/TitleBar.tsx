/*
 * Lays out the bar with the brand and the account at the left and, behind a spacer that takes up
 * the free width, the panel toggle, status, background commands and buttons for shortcuts, help
 * and settings. Shortcuts and settings open through the UI store, while help leads out of the
 * application.
 */
import { CircleHelp, Keyboard, Settings } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import appIconUrl from '../../../../../resources/icon.png'
import { openOutside, readOutsideAddress } from '../../lib/open-outside.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { IconButton } from '../ui/Button.tsx'
import { nameKeys } from '../ui/command-key.ts'
import { RightPanelToggle } from './RightPanelToggle.tsx'
import { AccountButton } from './title-bar/AccountButton.tsx'
import { BackgroundCommands } from './title-bar/BackgroundCommands.tsx'
import { StatusChips } from './title-bar/StatusChips.tsx'

/** The application's own bar, below that of the system, which moves, sizes and closes the window. */
export function TitleBar() {
  const { t } = useTranslation('layout')
  // Only actions are needed here, so they are taken without a subscription, and changes in the UI
  // store do not render the bar again.
  const { setShortcutsOpen, setSettingsOpen } = useUIStore.getState()
  return (
    <header className="window-title-bar">
      <span className="brand">
        <img src={appIconUrl} alt="Zenthari Logo" />
        Zenthari
      </span>
      <AccountButton />
      <span className="flex-1" />
      <RightPanelToggle />
      <StatusChips />
      <BackgroundCommands />
      <IconButton
        label={nameKeys(t('topbar.shortcuts'))}
        icon={<Keyboard />}
        tooltipSide="bottom"
        onClick={() => setShortcutsOpen(true)}
      />
      <HelpLink />
      <IconButton
        label={nameKeys(t('topbar.settings'))}
        icon={<Settings />}
        tooltipSide="bottom"
        onClick={() => setSettingsOpen(true)}
      />
    </header>
  )
}

function HelpLink() {
  const { t } = useTranslation('layout')
  // The address is trimmed and read within the selector. The click opens this result, not the raw
  // setting, and without a result there is no button.
  const address = useSettingsStore((state) => readOutsideAddress(state.helpAddress.trim()))
  return (
    address && (
      <IconButton
        label={t('topbar.help')}
        icon={<CircleHelp />}
        tooltipSide="bottom"
        onClick={() => void openOutside(address)}
      />
    )
  )
}

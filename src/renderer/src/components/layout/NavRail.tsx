import { Languages, MessageSquare, Monitor, Settings, WandSparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { version } from '../../../../../package.json'
import { findOpenPage, hasPage } from '../../features/pages.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { type UIState, useUIStore } from '../../stores/ui-store.ts'
import { Tooltip } from '../ui/Tooltip.tsx'
import { isNarrowWindow } from './use-narrow-window.ts'

/** From the conversations to the full pages and back. */
export function NavRail() {
  const { t } = useTranslation(['layout', 'settings'])
  const isListShown = useUIStore(isListChosen)
  const devMode = useSettingsStore((state) => state.devMode)
  const { openSkillsPage, openTranslatePage, openSshPage, openSettingsPage } = useUIStore.getState()
  return (
    <nav aria-label={t('settings:shortcuts.navigation')} className="window-rail">
      <RailButton
        label={t('navRail.conversations')}
        icon={<MessageSquare />}
        isCurrent={isListShown}
        onClick={toggleConversations}
      />
      <PageButton id="skills" icon={<WandSparkles />} onOpen={openSkillsPage} />
      <PageButton id="translate" icon={<Languages />} onOpen={openTranslatePage} />
      {devMode && <PageButton id="ssh" icon={<Monitor />} onOpen={openSshPage} />}
      <span className="flex-1" />
      <PageButton id="settings" icon={<Settings />} onOpen={() => openSettingsPage()} />
      <small>v{version}</small>
    </nav>
  )
}

const isListChosen = (ui: UIState) => ui.activeNavItem === 'chat' && ui.leftSidebarOpen

/** Leaves every full page. Where none was open, it shows the list of conversations or hides it. */
function toggleConversations() {
  const ui = useUIStore.getState()
  const wasShown = isListChosen(ui)
  const page = findOpenPage(ui)?.id
  const isBack = page !== 'home' && page !== 'conversation'
  ui.closeSettingsPage()
  ui.closeSkillsPage()
  ui.closeTranslatePage()
  ui.closeSshPage()
  // Where it lies over the page, the list would hide what the user comes back to.
  if (wasShown || (isBack && isNarrowWindow())) ui.setLeftSidebarOpen(false)
  else ui.setActiveNavItem('chat')
}

interface PageButtonProps {
  id: 'skills' | 'translate' | 'ssh' | 'settings'
  icon: ReactNode
  onOpen(): void
}

function PageButton({ id, icon, onOpen }: PageButtonProps) {
  const { t } = useTranslation('layout')
  const isOpen = useUIStore((ui) => findOpenPage(ui)?.id === id)
  return (
    hasPage(id) && <RailButton label={t(`navRail.${id}`)} icon={icon} isCurrent={isOpen} onClick={onOpen} />
  )
}

interface RailButtonProps {
  label: string
  icon: ReactNode
  isCurrent: boolean
  onClick(): void
}

function RailButton({ label, icon, isCurrent, onClick }: RailButtonProps) {
  return (
    <Tooltip content={label} side="right">
      <button type="button" aria-label={label} aria-current={isCurrent || undefined} onClick={onClick}>
        {icon}
      </button>
    </Tooltip>
  )
}

import { Languages, MessageSquare, Monitor, Settings, WandSparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { version } from '../../../../../package.json'
import { findOpenPage, hasPage } from '../../features/pages.ts'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { Tooltip } from '../ui/Tooltip.tsx'
import { isNarrowWindow } from './use-narrow-window.ts'

/** From the conversations to the full pages and back. */
export function NavRail() {
  const { t } = useTranslation(['layout', 'settings'])
  const ui = useUIStore()
  const devMode = useSettingsStore((state) => state.devMode)
  return (
    <nav aria-label={t('settings:shortcuts.navigation')} className="window-rail">
      <RailButton
        label={t('navRail.conversations')}
        icon={<MessageSquare />}
        isCurrent={ui.activeNavItem === 'chat' && ui.leftSidebarOpen}
        onClick={toggleConversations}
      />
      {hasPage('skills') && (
        <RailButton
          label={t('navRail.skills')}
          icon={<WandSparkles />}
          isCurrent={ui.skillsPageOpen}
          onClick={ui.openSkillsPage}
        />
      )}
      {hasPage('translate') && (
        <RailButton
          label={t('navRail.translate')}
          icon={<Languages />}
          isCurrent={ui.translatePageOpen}
          onClick={ui.openTranslatePage}
        />
      )}
      {hasPage('ssh') && devMode && (
        <RailButton
          label={t('navRail.ssh')}
          icon={<Monitor />}
          isCurrent={ui.sshPageOpen}
          onClick={ui.openSshPage}
        />
      )}
      <span className="flex-1" />
      {hasPage('settings') && (
        <RailButton
          label={t('navRail.settings')}
          icon={<Settings />}
          isCurrent={ui.settingsPageOpen}
          onClick={() => ui.openSettingsPage()}
        />
      )}
      <small>v{version}</small>
    </nav>
  )
}

/** Leaves every full page. Where none was open, it shows the list of conversations or hides it. */
function toggleConversations() {
  const ui = useUIStore.getState()
  const wasShown = ui.activeNavItem === 'chat' && ui.leftSidebarOpen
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

import { Languages, type LucideIcon, Monitor, Settings, WandSparkles } from 'lucide-react'
import { ChatHomePage } from '../components/chat/home/ChatHomePage.tsx'
import type { navRail } from '../locales/en/layout/nav-rail.ts'
import { useSettingsStore } from '../stores/settings-store.ts'
import { useSshStore } from '../stores/ssh-store.ts'
import { type UIState, useUIStore } from '../stores/ui-store.ts'
import { loadOnUse, type View } from './load-on-use.tsx'

export interface Page {
  id: 'skills' | 'translate' | 'ssh' | 'settings' | 'home' | 'conversation'
  isOpen(ui: UIState): boolean
  /** `loadOnUse(…)` for all but the home page, which a new user sees first. */
  component: View
  /** Once opened, the page lives on behind the others, with its terminals. */
  staysAlive?: boolean
  /** Its button in the rail. */
  rail?: {
    label: keyof typeof navRail
    icon: LucideIcon
    open(): void
    /** A hook: whether the button is offered now. Without it, always. */
    useIsShown?(): boolean
  }
}

/**
 * The pages that can fill the window beside the session list: the first that is open is shown. The buttons of the rail have
 * the same order, that of the ids above, and the last one stands at its foot.
 */
export const pages: Page[] = [
  {
    id: 'skills',
    isOpen: (ui) => ui.skillsPageOpen,
    component: loadOnUse(async () => (await import('../components/skills/SkillsPage.tsx')).SkillsPage),
    rail: { label: 'skills', icon: WandSparkles, open: () => useUIStore.getState().openSkillsPage() },
  },
  {
    id: 'translate',
    isOpen: (ui) => ui.translatePageOpen,
    component: loadOnUse(
      async () => (await import('../components/translate/TranslatePage.tsx')).TranslatePage,
    ),
    rail: {
      label: 'translate',
      icon: Languages,
      open: () => useUIStore.getState().openTranslatePage(),
    },
  },
  {
    id: 'ssh',
    isOpen: (ui) => ui.sshPageOpen,
    component: loadOnUse(async () => (await import('../components/ssh/SshPage.tsx')).SshPage),
    staysAlive: true,
    rail: {
      label: 'ssh',
      icon: Monitor,
      open: () => useUIStore.getState().openSshPage(),
      useIsShown: useIsSshOffered,
    },
  },
  {
    id: 'settings',
    isOpen: (ui) => ui.settingsPageOpen,
    component: loadOnUse(
      async () => (await import('../components/settings/page/SettingsPage.tsx')).SettingsPage,
    ),
    rail: { label: 'settings', icon: Settings, open: () => useUIStore.getState().openSettingsPage() },
  },
  { id: 'home', isOpen: (ui) => ui.chatView === 'home', component: ChatHomePage },
  {
    id: 'conversation',
    isOpen: () => true,
    component: loadOnUse(
      async () => (await import('../components/layout/ConversationPage.tsx')).ConversationPage,
    ),
  },
]

/**
 * Developers always have the button of the SSH page. Other users, who get there through the folder dialog, have it as long
 * as something is open there.
 */
function useIsSshOffered(): boolean {
  const isDeveloper = useSettingsStore((state) => state.devMode)
  const isOpen = useUIStore((ui) => ui.sshPageOpen)
  // Terminals without a tab count too, since closing a tab ends no terminal.
  const isUsed = useSshStore(
    ({ openTabs, sessions }) => openTabs.length > 0 || Object.keys(sessions).length > 0,
  )
  return isDeveloper || isOpen || isUsed
}

export const findOpenPage = (ui: UIState) => pages.find(({ isOpen }) => isOpen(ui))

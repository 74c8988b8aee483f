import { ChatHomePage } from '../components/chat/home/ChatHomePage.tsx'
import type { UIState } from '../stores/ui-store.ts'
import { loadOnUse, type View } from './load-on-use.tsx'

interface Page {
  id: 'ssh' | 'skills' | 'settings' | 'translate' | 'home' | 'conversation'
  isOpen(ui: UIState): boolean
  /** `loadOnUse(…)` for all but the one that a new user sees first. */
  component: View
  /** Once it was open it lives on behind the other pages, with its terminals. */
  staysAlive?: boolean
}

/**
 * What fills the window beside the session list: the first that is open, in the order of the ids above. Buttons that
 * lead to a page show once it is here.
 */
export const pages: Page[] = [
  {
    id: 'settings',
    isOpen: (ui) => ui.settingsPageOpen,
    component: loadOnUse(
      async () => (await import('../components/settings/page/SettingsPage.tsx')).SettingsPage,
    ),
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

export const hasPage = (id: Page['id']) => pages.some((page) => page.id === id)

export const findOpenPage = (ui: UIState) => pages.find(({ isOpen }) => isOpen(ui))

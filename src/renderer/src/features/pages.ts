import type { ComponentType } from 'react'
import { ConversationPage } from '../components/layout/ConversationPage.tsx'
import type { UIState } from '../stores/ui-store.ts'

interface Page {
  id: string
  isOpen(ui: UIState): boolean
  /** `lazy(…)` for all but the first one that a user sees. */
  component: ComponentType
}

/** What fills the window beside the session list: the first that is open. */
export const pages: Page[] = [{ id: 'conversation', isOpen: () => true, component: ConversationPage }]

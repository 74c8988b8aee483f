import type { ComponentType } from 'react'
import type { UIState } from '../stores/ui-store.ts'

interface SidePanel {
  id: 'preview' | 'detail' | 'right'
  isOpen(ui: UIState): boolean
  /** `lazy(…)`, as wide as it wants to be. */
  component: ComponentType
}

/** What can stand beside a conversation, from left to right. Buttons that open a panel show once it is here. */
export const sidePanels: SidePanel[] = []

export const hasSidePanel = (id: SidePanel['id']) => sidePanels.some((panel) => panel.id === id)

import { type ComponentType, lazy } from 'react'
import type { UIState } from '../stores/ui-store.ts'

interface SidePanel {
  id: 'preview' | 'detail' | 'right'
  isOpen(ui: UIState): boolean
  /** `lazy(…)`, as wide as it wants to be. */
  component: ComponentType
}

/** What can stand beside a conversation, from left to right. Buttons that open a panel show once it is here. */
export const sidePanels: SidePanel[] = [
  {
    id: 'preview',
    isOpen: (ui) => ui.previewPanelOpen,
    component: lazy(async () => ({
      default: (await import('../components/preview/PreviewPanel.tsx')).PreviewPanel,
    })),
  },
  {
    id: 'detail',
    isOpen: (ui) => ui.detailPanelOpen,
    component: lazy(async () => ({
      default: (await import('../components/workspace/detail/DetailPanel.tsx')).DetailPanel,
    })),
  },
  {
    id: 'right',
    // Without tools there is nothing to show.
    isOpen: (ui) => ui.rightPanelOpen && ui.mode !== 'chat',
    component: lazy(async () => ({
      default: (await import('../components/workspace/RightPanel.tsx')).RightPanel,
    })),
  },
]

export const hasSidePanel = (id: SidePanel['id']) => sidePanels.some((panel) => panel.id === id)

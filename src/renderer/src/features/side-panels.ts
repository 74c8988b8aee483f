import { hasRightPanel, type UIState } from '../stores/ui-store.ts'
import { loadOnUse, type View } from './load-on-use.tsx'

interface SidePanel {
  id: 'preview' | 'detail' | 'right'
  isOpen(ui: UIState): boolean
  /** `loadOnUse(…)`. `components/layout/room.ts` says how wide it is, and what makes room for it. */
  component: View
}

/** What can stand beside a conversation, from left to right. */
export const sidePanels: SidePanel[] = [
  {
    id: 'preview',
    isOpen: (ui) => ui.previewPanelOpen,
    component: loadOnUse(async () => (await import('../components/preview/PreviewPanel.tsx')).PreviewPanel),
  },
  {
    id: 'detail',
    isOpen: (ui) => ui.detailPanelOpen,
    component: loadOnUse(
      async () => (await import('../components/workspace/detail/DetailPanel.tsx')).DetailPanel,
    ),
  },
  {
    id: 'right',
    isOpen: (ui) => ui.rightPanelOpen && hasRightPanel(ui),
    component: loadOnUse(async () => (await import('../components/workspace/RightPanel.tsx')).RightPanel),
  },
]

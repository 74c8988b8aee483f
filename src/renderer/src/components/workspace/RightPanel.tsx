/** What the agent of the conversation does and works with, in tabs. */
import { AnimatePresence } from 'motion/react'
import { useTranslation } from 'react-i18next'
import { panelTabs, type PanelTab as Tab } from '../../features/panel-tabs.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { PageBoundary } from '../errors/PageBoundary.tsx'
import { useRoom } from '../layout/room.ts'
import { FadeIn } from '../motion/presets.tsx'
import { PanelTab, PanelTabs } from '../ui/PanelTabs.tsx'
import './workspace.css'

export function RightPanel() {
  const { t } = useTranslation('layout')
  const chosen = useUIStore((state) => state.rightPanelTab)
  const width = useRoom(({ widths }) => widths.right)
  // An id that no tab has leads to the first tab, so what follows must use `id` and not `chosen`.
  // The cast holds only while `panelTabs` is not empty.
  const { id, component: View } = panelTabs.find((tab) => tab.id === chosen) ?? (panelTabs[0] as Tab)
  // The key on `FadeIn` makes each tab's view a new element: the old one fades out before the next
  // comes in, and the page boundary starts afresh with it.
  return (
    <aside aria-label={t('rightPanel.label')} className="workspace-panel" style={{ width }}>
      <PanelTabs
        className="h-full"
        label={t('rightPanel.label')}
        value={id}
        onValueChange={useUIStore.getState().setRightPanelTab}
        tabs={panelTabs.map((tab) => <TabButton key={tab.id} tab={tab} />)}
      >
        <AnimatePresence mode="wait" initial={false}>
          <FadeIn key={id} className="workspace-view">
            <PageBoundary>
              <View />
            </PageBoundary>
          </FadeIn>
        </AnimatePresence>
      </PanelTabs>
    </aside>
  )
}

const always = () => true
const none = () => 0

function TabButton({ tab }: { tab: Tab }) {
  // `useIsShown` and `useCount` are hooks, so a tab must keep the same ones from render to render.
  // The defaults stand in where a tab has none.
  const { id, icon: Icon, useIsShown = always, useCount = none } = tab
  const { t } = useTranslation('layout')
  // Called on a line of its own: behind the `||` below it would be skipped for the selected tab,
  // and the order of hooks would change.
  const isOffered = useIsShown()
  // The selected tab stays even when it is no longer offered, such as the plan's once plan mode is left.
  const isShown = useUIStore((state) => state.rightPanelTab === id) || isOffered
  const count = useCount()
  return isShown && <PanelTab value={id} label={t(`rightPanel.${id}`)} icon={<Icon />} count={count} />
}

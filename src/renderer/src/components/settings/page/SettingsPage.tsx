import { AnimatePresence } from 'motion/react'
import { findSettingsPanel, type SettingsPanel } from '../../../features/settings-panels.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { PageBoundary } from '../../errors/PageBoundary.tsx'
import { FadeIn, SlideIn } from '../../motion/presets.tsx'
import { SettingsMenu } from './SettingsMenu.tsx'

/** The menu stands where the conversations stand, on the ground of the window. */
export function SettingsPage() {
  const panel = useUIStore((state) => findSettingsPanel(state.settingsTab))
  if (!panel) return null
  return (
    <div className="settings-page">
      <SettingsMenu current={panel.id} />
      <main className="settings-content">
        {/* Between the two layouts the old panel leaves first; within one, the new panel takes its place at once. */}
        <AnimatePresence mode="wait">
          <Panel key={panel.fillsPage ? 'fills' : 'scrolls'} {...panel} />
        </AnimatePresence>
      </main>
    </div>
  )
}

function Panel({ id, component: Content, fillsPage }: SettingsPanel) {
  const content = (
    <PageBoundary>
      <Content />
    </PageBoundary>
  )
  return fillsPage ? (
    <SlideIn key={id} direction="right" className="settings-filling">
      {content}
    </SlideIn>
  ) : (
    <FadeIn key={id} duration={0.25} className="settings-scrolling">
      <div>{content}</div>
    </FadeIn>
  )
}

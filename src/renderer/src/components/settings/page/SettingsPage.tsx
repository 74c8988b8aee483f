import { AnimatePresence } from 'motion/react'
import { findSettingsPanel, type SettingsPanel } from '../../../features/settings-panels.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { PageBoundary } from '../../errors/PageBoundary.tsx'
import { FadeIn, SlideIn } from '../../motion/presets.tsx'
import { SettingsMenu } from './SettingsMenu.tsx'

/** The menu takes the place of the list of conversations, on the window's own background. */
export function SettingsPage() {
  const panel = useUIStore((state) => findSettingsPanel(state.settingsTab))
  if (!panel) return null
  return (
    <div className="settings-page">
      <SettingsMenu current={panel.id} />
      <main className="settings-content">
        {/* Between a panel that fills the page and one that scrolls, the old one leaves first. Panels of the same kind
           are swapped at once. */}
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

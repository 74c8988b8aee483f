import { domAnimation, LazyMotion, MotionConfig } from 'motion/react'
import { ErrorBoundary } from './components/errors/ErrorBoundary.tsx'
import { ConnectionNotice } from './components/layout/ConnectionNotice.tsx'
import { Layout } from './components/layout/Layout.tsx'
import { Notices } from './components/layout/Notices.tsx'
import { ThemeProvider } from './components/ui/ThemeProvider.tsx'
import { TooltipProvider } from './components/ui/Tooltip.tsx'
import { loadOnUse } from './features/load-on-use.tsx'
import { useSettingsStore } from './stores/settings-store.ts'

/** The first screen does without them. */
const Overlays = loadOnUse(async () => (await import('./components/layout/Overlays.tsx')).Overlays)

export function App() {
  const theme = useSettingsStore((state) => state.theme)
  return (
    <ErrorBoundary>
      <LazyMotion features={domAnimation} strict>
        {/* Whoever wants less movement in the system's settings sees things only fade. */}
        <MotionConfig reducedMotion="user">
          <ThemeProvider defaultTheme={theme}>
            <TooltipProvider>
              <ErrorBoundary>
                <Layout />
                <Overlays />
              </ErrorBoundary>
              <Notices />
              {/* Apart, and there from the start: once the application has gone, nothing more can be loaded. */}
              <ConnectionNotice />
            </TooltipProvider>
          </ThemeProvider>
        </MotionConfig>
      </LazyMotion>
    </ErrorBoundary>
  )
}

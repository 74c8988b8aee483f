import { domAnimation, LazyMotion, MotionConfig } from 'motion/react'
import { ErrorBoundary } from './components/errors/ErrorBoundary.tsx'
import { ConnectionNotice } from './components/layout/ConnectionNotice.tsx'
import { Layout } from './components/layout/Layout.tsx'
import { Notices } from './components/layout/Notices.tsx'
import { ThemeProvider } from './components/ui/ThemeProvider.tsx'
import { TooltipProvider } from './components/ui/Tooltip.tsx'
import { loadOnUse } from './features/load-on-use.tsx'
import { useSettingsStore } from './stores/settings-store.ts'

/** Overlays are not needed for the first screen, so their code comes later. */
const Overlays = loadOnUse(async () => (await import('./components/layout/Overlays.tsx')).Overlays)

export function App() {
  const theme = useSettingsStore((state) => state.theme)
  return (
    <ErrorBoundary>
      <LazyMotion features={domAnimation} strict>
        {/* For users who have chosen less movement in the system's settings, things only fade. */}
        <MotionConfig reducedMotion="user">
          <ThemeProvider defaultTheme={theme}>
            <TooltipProvider>
              <ErrorBoundary>
                <Layout />
                <Overlays />
              </ErrorBoundary>
              <Notices />
              {/* Loaded from the start, and apart from `Notices`: once the connection to the host is lost, no code can be
                 loaded any more. */}
              <ConnectionNotice />
            </TooltipProvider>
          </ThemeProvider>
        </MotionConfig>
      </LazyMotion>
    </ErrorBoundary>
  )
}

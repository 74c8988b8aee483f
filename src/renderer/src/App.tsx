import { domAnimation, LazyMotion, MotionConfig } from 'motion/react'
import { ErrorBoundary } from './components/errors/ErrorBoundary.tsx'
import { Layout } from './components/layout/Layout.tsx'
import { ThemeProvider } from './components/ui/ThemeProvider.tsx'
import { Toaster } from './components/ui/Toaster.tsx'
import { TooltipProvider } from './components/ui/Tooltip.tsx'
import { overlays } from './features/overlays.ts'
import { useSettingsStore } from './stores/settings-store.ts'

export function App() {
  const theme = useSettingsStore((state) => state.theme)
  return (
    <ErrorBoundary>
      <LazyMotion features={domAnimation} strict>
        {/* Whoever wants less movement in the system's settings sees things only fade. */}
        <MotionConfig reducedMotion="user">
          <ThemeProvider defaultTheme={theme}>
            <TooltipProvider>
              <Layout />
              <Toaster />
              {overlays.map(({ id, component: Overlay }) => (
                <Overlay key={id} />
              ))}
            </TooltipProvider>
          </ThemeProvider>
        </MotionConfig>
      </LazyMotion>
    </ErrorBoundary>
  )
}

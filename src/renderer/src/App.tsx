import { Layout } from './components/layout/Layout.tsx'
import { ThemeProvider } from './components/ui/ThemeProvider.tsx'
import { Toaster } from './components/ui/Toaster.tsx'
import { TooltipProvider } from './components/ui/Tooltip.tsx'
import { overlays } from './features/overlays.ts'
import { useSettingsStore } from './stores/settings-store.ts'

export function App() {
  const theme = useSettingsStore((state) => state.theme)
  return (
    <ThemeProvider defaultTheme={theme}>
      <TooltipProvider>
        <Layout />
        <Toaster />
        {overlays.map(({ id, component: Overlay }) => (
          <Overlay key={id} />
        ))}
      </TooltipProvider>
    </ThemeProvider>
  )
}

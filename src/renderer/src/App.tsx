import { FileDialogHost } from './components/dialogs/FileDialogHost.tsx'
import { ConnectionNotice } from './components/layout/ConnectionNotice.tsx'
import { Layout } from './components/layout/Layout.tsx'
import { ConfirmDialogProvider } from './components/ui/ConfirmDialogProvider.tsx'
import { ThemeProvider } from './components/ui/ThemeProvider.tsx'
import { Toaster } from './components/ui/Toaster.tsx'
import { TooltipProvider } from './components/ui/Tooltip.tsx'
import { useSettingsStore } from './stores/settings-store.ts'

export function App() {
  const theme = useSettingsStore((state) => state.theme)
  return (
    <ThemeProvider defaultTheme={theme}>
      <TooltipProvider>
        <Layout />
        <Toaster />
        <ConfirmDialogProvider />
        <FileDialogHost />
        <ConnectionNotice />
      </TooltipProvider>
    </ThemeProvider>
  )
}

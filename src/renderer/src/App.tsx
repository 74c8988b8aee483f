import { useEffect } from 'react'
import { toast } from 'sonner'
import { FileDialogHost } from './components/dialogs/FileDialogHost.tsx'
import { ConnectionNotice } from './components/layout/ConnectionNotice.tsx'
import { Layout } from './components/layout/Layout.tsx'
import { ConfirmDialogProvider } from './components/ui/ConfirmDialogProvider.tsx'
import { ThemeProvider } from './components/ui/ThemeProvider.tsx'
import { Toaster } from './components/ui/Toaster.tsx'
import { TooltipProvider } from './components/ui/Tooltip.tsx'
import { useUnsavedStore } from './lib/ipc/background-writes.ts'
import { ipcClient } from './lib/ipc/ipc-client.ts'
import { onSecretsRefused, retryRefusedSecrets } from './lib/ipc/secrets.ts'
import { texts } from './locales/texts.ts'
import { useChatStore } from './stores/chat-store.ts'
import { usePlanStore } from './stores/plan-store.ts'
import { useSettingsStore } from './stores/settings-store.ts'

export function App() {
  const theme = useSettingsStore((state) => state.theme)
  useEffect(() => {
    void useChatStore.getState().loadFromDb()
    void usePlanStore.getState().loadPlansFromDb()
  }, [])
  useEffect(() => ipcClient.on('SecretStore.keptInMemory', tellSecretsInMemory), [])
  useEffect(() => onSecretsRefused(tellSecretsRefused), [])
  useEffect(() => useUnsavedStore.subscribe(showUnsaved), [])
  useEffect(showUnhandledFailures, [])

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

/** Stays as long as the database lacks something that is on the screen. */
function showUnsaved({ unsaved }: ReturnType<typeof useUnsavedStore.getState>) {
  const [first] = Object.values(unsaved)
  if (!first) toast.dismiss('unsaved')
  else {
    toast.warning(texts.t('storage.unsaved', { ns: 'notices' }), {
      id: 'unsaved',
      description: first.reason,
      duration: Number.POSITIVE_INFINITY,
    })
  }
}

function tellSecretsInMemory() {
  toast.info(texts.t('storage.secretsInMemory', { ns: 'notices' }), {
    description: texts.t('storage.secretsInMemoryDescription', { ns: 'notices' }),
  })
}

function tellSecretsRefused() {
  toast.error(texts.t('storage.secretsRefused', { ns: 'notices' }), {
    // One notice for all of them.
    id: 'secrets-refused',
    description: texts.t('storage.secretsRefusedDescription', { ns: 'notices' }),
    duration: 15_000,
    action: { label: texts.t('action.retry'), onClick: retryRefusedSecrets },
  })
}

function showUnhandledFailures() {
  const show = ({ reason }: PromiseRejectionEvent) => {
    console.error('[Unhandled Rejection]', reason)
    toast.error('Unhandled Error', {
      description: (reason instanceof Error && reason.message) || String(reason),
    })
  }
  addEventListener('unhandledrejection', show)
  return () => removeEventListener('unhandledrejection', show)
}

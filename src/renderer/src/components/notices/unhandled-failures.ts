import { toast } from 'sonner'

/** What nobody has caught must not pass in silence: the user has asked for something that did not happen. */
export function tellUnhandledFailures(): () => void {
  const tell = ({ reason }: PromiseRejectionEvent) => {
    console.error('[Unhandled Rejection]', reason)
    toast.error('Unhandled Error', {
      description: (reason instanceof Error && reason.message) || String(reason),
    })
  }
  addEventListener('unhandledrejection', tell)
  return () => removeEventListener('unhandledrejection', tell)
}

import { toast } from 'sonner'
import { texts } from '../../locales/texts.ts'

/** What nobody has caught must not pass in silence: the user has asked for something that did not happen. */
export function tellUnhandledFailures(): () => void {
  const tell = ({ reason }: PromiseRejectionEvent) => {
    console.error('[Unhandled Rejection]', reason)
    toast.error(texts.t('unhandled', { ns: 'notices' }), {
      description: reason?.message || String(reason),
    })
  }
  addEventListener('unhandledrejection', tell)
  return () => removeEventListener('unhandledrejection', tell)
}

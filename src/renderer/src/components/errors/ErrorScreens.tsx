/*
 * Draws what the user sees in place of views that failed: one screen for the whole window, one for
 * a page. Both read the thrown value, put together a report for the clipboard and pass their own
 * translations to a shared layout. The way back is `onReset`, called by the "try again" button
 * and, on a page, also by a change of conversation.
 */
import { TriangleAlert } from 'lucide-react'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { useChatStore } from '../../stores/chat-store.ts'
import { Button } from '../ui/Button.tsx'
import { Collapsible } from '../ui/Collapsible.tsx'

interface ErrorScreenProps {
  error: unknown
  /**
   * Has the failed views drawn again; it does not undo what made them fail.
   */
  onReset(): void
}

/** Stands in place of the whole window. */
export function AppErrorScreen({
  componentStack,
  ...props
}: ErrorScreenProps & { componentStack: string | null }) {
  const { t } = useTranslation('tavrin')
  const { message, stack } = readError(props.error)
  // Null as long as the chain of views is not known; the report then leaves this part out, as it
  // does a missing stack.
  const views = componentStack && `Component Stack: ${componentStack}`
  return (
    <ErrorScreen
      {...props}
      report={[`Error: ${message}`, stack && `Stack: ${stack}`, views].filter(Boolean).join('\n\n')}
      title={t('errorBoundary.title')}
      defaultMessage={t('errorBoundary.defaultMessage')}
      tryAgain={t('errorBoundary.tryAgain')}
      reloadApp={t('errorBoundary.reloadApp')}
      copyError={t('errorBoundary.copyError')}
      errorDetails={t('errorBoundary.errorDetails')}
    />
  )
}

/** Stands in place of a page, while the rest of the window stays usable. */
export function PageErrorScreen(props: ErrorScreenProps) {
  const { t } = useTranslation('layout')
  // Taken out of the props so that the effect depends on this function alone. The effect returns
  // what `subscribe` gives back, which ends the subscription when the screen goes away or gets
  // another `onReset`.
  const { onReset } = props
  // The page is drawn again when another conversation is opened, since the error may lie in this one's content.
  useEffect(
    () =>
      useChatStore.subscribe((now, before) => {
        // The store reports other changes too, and a reset on those would draw the failing page
        // again for nothing.
        if (now.activeSessionId !== before.activeSessionId) onReset()
      }),
    [onReset],
  )
  const { message, stack } = readError(props.error)
  return (
    <ErrorScreen
      {...props}
      report={`Error: ${message}\nStack: ${stack}`}
      title={t('layout.somethingWentWrong')}
      defaultMessage={t('layout.unexpectedError')}
      tryAgain={t('layout.tryAgain')}
      reloadApp={t('layout.reloadApp')}
      copyError={t('layout.copyError')}
      errorDetails={t('layout.errorDetails')}
    />
  )
}

/** JavaScript can throw any value, not only an `Error`. */
function readError(error: unknown): { message: string; stack?: string | undefined } {
  // A thrown "offline" gives that text and no stack. A thrown null or undefined gives an empty
  // message, for which the screen shows its default text.
  return error instanceof Error ? error : { message: String(error ?? '') }
}

/**
 * The two screens take their texts from different namespaces, so the layout gets them translated.
 */
interface ErrorScreenTexts {
  /** The text that "Copy" puts on the clipboard. */
  report: string
  title: string
  defaultMessage: string
  tryAgain: string
  reloadApp: string
  copyError: string
  errorDetails: string
}

/**
 * The layout of both screens. It shows the message and, folded away, the stack if there is one;
 * the full report goes only to the clipboard.
 */
function ErrorScreen({ error, onReset, report, ...texts }: ErrorScreenProps & ErrorScreenTexts) {
  const { message, stack } = readError(error)
  return (
    <div
      role="alert"
      className="flex h-full flex-col items-center justify-center gap-3 overflow-auto p-6 text-center"
    >
      <span className="rounded-full bg-danger-soft p-3 text-danger">
        <TriangleAlert aria-hidden className="size-6" />
      </span>
      <h1 className="text-lg font-semibold">{texts.title}</h1>
      <p className="max-w-120 text-ink-soft">{message || texts.defaultMessage}</p>
      <div className="flex flex-wrap justify-center gap-2">
        <Button variant="primary" onClick={onReset}>
          {texts.tryAgain}
        </Button>
        <Button onClick={() => location.reload()}>{texts.reloadApp}</Button>
        <Button onClick={() => navigator.clipboard.writeText(report)}>{texts.copyError}</Button>
      </div>
      {stack && (
        <Collapsible title={texts.errorDetails} className="w-full max-w-160 text-left">
          <pre className="max-h-48 overflow-auto rounded-md bg-sunken p-3 text-xs whitespace-pre-wrap">
            {stack}
          </pre>
        </Collapsible>
      )}
    </div>
  )
}

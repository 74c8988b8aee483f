/*
 * Compresses the context of a conversation in two stages: a button, then a small form where the
 * user may say what the summary should keep. The button appears once the conversation has enough
 * messages, and pressing it opens the form. Submitting hands the focus to the chat actions and
 * waits for them, with the controls locked meanwhile. Afterwards the form folds back and forgets
 * its text, whether the compression succeeded or threw.
 */
import { Archive } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useChatActions } from '../../../hooks/use-chat-actions.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Input } from '../../ui/Input.tsx'

/**
 * With 7 messages the button stays hidden, with 8 it appears. The limit governs only the closed
 * state: a form that is already open stays open.
 */
const MIN_MESSAGES = 8

/** Sums the conversation up to make room. The user can say what the summary should keep. */
export function CompressionForm({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation('tavrin', { keyPrefix: 'context' })
  const { t: common } = useTranslation('common')
  const { manualCompressContext } = useChatActions()
  const isLongEnough = useChatStore((state) => state.getSessionMessages(sessionId).length >= MIN_MESSAGES)
  const [isOpen, setOpen] = useState(false)
  const [isRunning, setRunning] = useState(false)
  const [focus, setFocus] = useState('')
  const close = () => {
    setOpen(false)
    setFocus('')
  }
  /** The compression itself tells the user how it went. */
  const compress = async () => {
    // Backs up the disabled controls: a submit that arrives during a run starts no second
    // compression.
    if (isRunning) return
    setRunning(true)
    try {
      // An empty field becomes undefined, so that it counts as no focus at all. The text is not
      // trimmed: spaces alone are passed on.
      await manualCompressContext(focus || undefined)
    } finally {
      // This has to happen after a failure too, or the form would stay locked with its cancel
      // button disabled.
      setRunning(false)
      close()
    }
  }
  if (!isOpen)
    return (
      isLongEnough && (
        <Button size="sm" className="mt-1" icon={<Archive />} onClick={() => setOpen(true)}>
          {t('compress')}
        </Button>
      )
    )
  const hint = t('compressFocus')
  return (
    <form
      className="mt-1 flex flex-col gap-2"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        void compress()
      }}
    >
      <Input
        autoFocus
        aria-label={hint}
        placeholder={hint}
        disabled={isRunning}
        value={focus}
        onChange={(event) => setFocus(event.target.value)}
      />
      <div className="flex gap-2">
        <Button type="submit" variant="primary" size="sm" icon={<Archive />} disabled={isRunning}>
          {t(isRunning ? 'compressing' : 'confirmCompress')}
        </Button>
        <Button size="sm" disabled={isRunning} onClick={close}>
          {common('action.cancel')}
        </Button>
      </div>
    </form>
  )
}

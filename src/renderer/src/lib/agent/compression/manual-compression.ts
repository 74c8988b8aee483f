/** Sums up the conversation on screen because the user wants it. */
import { toast } from 'sonner'
import { isCompressionNote } from '../../../stores/chat/transcript.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { explainFailure } from '../explain-failure.ts'
import { endRun, hasActiveSessionRun } from '../runs.ts'
import { startRunBeforeQueue } from '../send-message.ts'
import { prepareTurn } from '../turn.ts'
import { compressMessages } from './context-compression.ts'
import { compressionText, tellCompressed } from './notices.ts'

const MIN_MESSAGES = 8
const MIN_MESSAGES_AFTER_SUMMARY = 12

export async function manualCompressContext(focus?: string): Promise<void> {
  const { activeSessionId: sessionId, loadSessionMessages, getSessionMessages } = useChatStore.getState()
  if (!sessionId) return refuse(compressionText('noSession'))
  await loadSessionMessages(sessionId)
  if (hasActiveSessionRun(sessionId)) return refuse(compressionText('isRunning'))
  const { length, 1: second } = getSessionMessages(sessionId)
  if (length < MIN_MESSAGES)
    return refuse(compressionText('tooShort', { least: MIN_MESSAGES, count: length }))
  if (second && isCompressionNote(second) && length < MIN_MESSAGES_AFTER_SUMMARY)
    return refuse(compressionText('tooSoon'))
  const turn = await prepareTurn(sessionId)
  if (!turn || hasActiveSessionRun(sessionId)) return

  toast.info(compressionText('began'), { description: compressionText('beganByHandDescription') })
  // As a run of its own: a message that is sent meanwhile waits, and Stop ends it.
  const run = startRunBeforeQueue(sessionId)
  const { signal } = run
  try {
    const messages = getSessionMessages(sessionId)
    const compression = await compressMessages(messages, turn.config, { signal, focus })
    if (!compression.result.compressed) {
      toast.warning(compressionText('needless'), { description: compressionText('needlessDescription') })
      return
    }
    useChatStore.getState().replaceSessionMessages(sessionId, compression.messages)
    tellCompressed(compression.result)
  } catch (error) {
    if (signal.aborted) return
    console.error('[Manual Compress Error]', error)
    toast.error(compressionText('failed'), { description: explainFailure(error, turn.config) })
  } finally {
    endRun(run)
  }
}

function refuse(description: string): void {
  toast.error(compressionText('refused'), { description })
}

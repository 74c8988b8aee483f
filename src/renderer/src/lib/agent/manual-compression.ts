/** Sums up the conversation on screen because the user wants it. */
import { toast } from 'sonner'
import { useChatStore } from '../../stores/chat-store.ts'
import { compressMessages } from './context-compression.ts'
import { explainFailure } from './explain-failure.ts'
import { tellCompressed } from './run-recorder.ts'
import { endRun, hasActiveSessionRun } from './runs.ts'
import { startRunBeforeQueue } from './send-message.ts'
import { prepareTurn } from './turn.ts'

/**
 * Compared with the length of the whole conversation: 8 messages pass, 7 are refused.
 */
const MIN_MESSAGES = 8
const MIN_MESSAGES_AFTER_SUMMARY = 12
const SUMMARY_HEADING = /^\[(Context Memory|上下文记忆)/

export async function manualCompressContext(focus?: string): Promise<void> {
  const { activeSessionId: sessionId, loadSessionMessages, getSessionMessages } = useChatStore.getState()
  if (!sessionId) return refuse('没有活跃的会话')
  // Must come before the count below, which reads the store: messages not loaded yet would be
  // missing from it.
  await loadSessionMessages(sessionId)
  if (hasActiveSessionRun(sessionId)) return refuse('Agent 正在运行中，请等待完成后再手动压缩')
  const { length, 1: second } = getSessionMessages(sessionId)
  if (length < MIN_MESSAGES) return refuse(`至少需要 ${MIN_MESSAGES} 条消息才能进行压缩（当前 ${length} 条）`)
  const isSummary = typeof second?.content === 'string' && SUMMARY_HEADING.test(second.content)
  // With a summary in second place, 11 messages are refused and 12 go on; without one, 8 are
  // enough.
  if (isSummary && length < MIN_MESSAGES_AFTER_SUMMARY)
    return refuse('上次压缩后消息过少，请继续对话后再尝试')
  const turn = await prepareTurn(sessionId)
  // Asked again because a run may have begun during the wait for the turn, and this one must not
  // start beside it.
  if (!turn || hasActiveSessionRun(sessionId)) return

  toast.info('正在压缩上下文...', { description: '使用主模型生成详细记忆摘要' })
  // As a run of its own: a message that is sent meanwhile waits, and Stop ends it.
  const run = startRunBeforeQueue(sessionId)
  const { signal } = run
  try {
    // Read anew, since the conversation may have changed while the turn was prepared.
    const messages = getSessionMessages(sessionId)
    const compression = await compressMessages(messages, turn.config, { signal, focus })
    if (!compression.result.compressed) {
      toast.warning('无需压缩', { description: '当前消息数量不足以进行有效压缩' })
      return
    }
    useChatStore.getState().replaceSessionMessages(sessionId, compression.messages)
    tellCompressed(compression.result)
  } catch (error) {
    // An abort is the user's own wish, so whatever it makes the compression throw is not shown as
    // a failure.
    if (signal.aborted) return
    console.error('[Manual Compress Error]', error)
    toast.error('压缩失败', { description: explainFailure(error, turn.config) })
  } finally {
    // Also reached by the early returns above; a run left open would keep the session busy.
    endRun(run)
  }
}

function refuse(description: string): void {
  toast.error('无法压缩', { description })
}

/**
 * Writes a streamed answer into its message. Text is collected first, so that the store, and with it the view,
 * changes some thirty times a second and not with every token.
 */
import { drawCalmly } from '../../stores/calm-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'

const STREAM_DELTA_FLUSH_MS = 33

export interface AnswerWriter {
  think(piece: string): void
  say(piece: string): void
  /** The thinking is over, as far as there was any. */
  endThinking(): void
  /** The model may think again before it goes on. */
  beginRound(): void
  /** All that was collected reaches the store now. */
  flush(): void
}

export function createAnswerWriter(sessionId: string, messageId: string): AnswerWriter {
  let thinking = ''
  let text = ''
  let timer: ReturnType<typeof setTimeout> | undefined
  let flushedAt = Number.NEGATIVE_INFINITY
  let isSaying = false
  let isThinkingDone = false

  const flush = () => {
    clearTimeout(timer)
    timer = undefined
    flushedAt = performance.now()
    const { appendThinkingDelta, appendTextDelta } = useChatStore.getState()
    const collected = { thinking, text }
    thinking = ''
    text = ''
    if (collected.thinking) appendThinkingDelta(sessionId, messageId, collected.thinking)
    if (collected.text) appendTextDelta(sessionId, messageId, collected.text)
  }
  const collect = (thought: string, said: string) => {
    if (!thought && !said) return
    thinking += thought
    text += said
    // Not restarted by later pieces: collected text waits this long at most, and after a pause not at all.
    timer ??= setTimeout(
      () => drawCalmly(flush),
      Math.max(0, flushedAt + STREAM_DELTA_FLUSH_MS - performance.now()),
    )
  }
  const endThinking = () => {
    if (isThinkingDone) return
    flush()
    isThinkingDone = true
    useChatStore.getState().completeThinking(sessionId, messageId)
  }

  return {
    flush,
    endThinking,
    beginRound() {
      flush()
      isThinkingDone = false
    },
    think(piece) {
      // What was said in between ends the thought before it: each has a signature of its own.
      if (isSaying) {
        flush()
        endThinking()
      }
      isSaying = false
      isThinkingDone = false
      collect(piece, '')
    },
    say(piece) {
      isSaying = true
      // Some models send a line break before they think again.
      if (piece.trim()) endThinking()
      collect('', piece)
    },
  }
}

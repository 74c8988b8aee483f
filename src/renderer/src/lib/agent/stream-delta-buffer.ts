/**
 * Collects streamed text so that the store, and with it the view, changes some thirty times a second and
 * not with every token.
 */
import { useChatStore } from '../../stores/chat-store.ts'

const STREAM_DELTA_FLUSH_MS = 33

export interface StreamDeltaBuffer {
  pushThinking(text: string): void
  pushText(text: string): void
  flushNow(): void
  /** Drops what is left; flush first to keep it. */
  dispose(): void
}

export function createStreamDeltaBuffer(sessionId: string, messageId: string): StreamDeltaBuffer {
  let thinking = ''
  let text = ''
  let timer: ReturnType<typeof setTimeout> | undefined

  const cancel = () => {
    clearTimeout(timer)
    timer = undefined
  }
  const flushNow = () => {
    cancel()
    const { appendThinkingDelta, appendTextDelta } = useChatStore.getState()
    const buffered = { thinking, text }
    thinking = ''
    text = ''
    if (buffered.thinking) appendThinkingDelta(sessionId, messageId, buffered.thinking)
    if (buffered.text) appendTextDelta(sessionId, messageId, buffered.text)
  }
  // Not restarted by later pieces: buffered text waits this long at most.
  const schedule = () => {
    timer ??= setTimeout(flushNow, STREAM_DELTA_FLUSH_MS)
  }

  return {
    pushThinking(piece) {
      if (!piece) return
      thinking += piece
      schedule()
    },
    pushText(piece) {
      if (!piece) return
      text += piece
      schedule()
    },
    flushNow,
    dispose() {
      cancel()
      thinking = ''
      text = ''
    },
  }
}

/**
 * Paces how a streamed answer gets into its message: the store, and with it the view, changes some thirty times a second and
 * not with every token.
 */
import { drawCalmly } from '../../stores/calm-store.ts'

const STREAM_DELTA_FLUSH_MS = 33

export interface AnswerWriter {
  /**
   * The first piece of text waits `STREAM_DELTA_FLUSH_MS` at most, after a pause not at all. Later pieces do not delay it.
   */
  writeSoon(): void
  writeNow(): void
  /** Writes at once what still waits. */
  flush(): void
}

export function createAnswerWriter(write: () => void): AnswerWriter {
  let timer: ReturnType<typeof setTimeout> | undefined
  let writtenAt = Number.NEGATIVE_INFINITY
  const writeNow = () => {
    clearTimeout(timer)
    timer = undefined
    writtenAt = performance.now()
    write()
  }
  return {
    writeNow,
    writeSoon() {
      const pause = Math.max(0, writtenAt + STREAM_DELTA_FLUSH_MS - performance.now())
      timer ??= setTimeout(() => drawCalmly(writeNow), pause)
    },
    flush() {
      if (timer !== undefined) writeNow()
    },
  }
}

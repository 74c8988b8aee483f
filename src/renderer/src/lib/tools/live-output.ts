/**
 * The output of a running command on its way to the screen: the first piece at once, the later ones some sixteen
 * times a second, since each redraws the whole text. Of a long one only the end is kept, where one sees what goes on.
 */
import { keepLatest } from '../../stores/agent/latest-output.ts'

export interface LiveOutput {
  add(chunk: string): void
  /** Shows the output that has not been shown yet. */
  end(): void
}

const FLUSH_MS = 60
const LONGEST_SHOWN = 10_000

export function createLiveOutput(show: (text: string) => void): LiveOutput {
  let text = ''
  let lastFlush = -Infinity
  let timer: ReturnType<typeof setTimeout> | undefined

  const flush = () => {
    clearTimeout(timer)
    timer = undefined
    lastFlush = performance.now()
    show(text)
  }

  return {
    add(chunk) {
      text = keepLatest(text + chunk, LONGEST_SHOWN)
      if (performance.now() - lastFlush >= FLUSH_MS) flush()
      else timer ??= setTimeout(flush, FLUSH_MS)
    },
    end: flush,
  }
}

/**
 * The output of a running command on its way to the screen: the first piece at once, the later ones some sixteen
 * times a second, since each redraws the whole text. Of a long one only the end is kept, where one sees what goes on.
 */
export interface LiveOutput {
  add(chunk: string): void
  /** Shows what is left. */
  end(): void
}

const FLUSH_MS = 60
const LONGEST_SHOWN = 10_000
/** Stands before the end of a longer output. */
export const EARLIER_OUTPUT = '[...]\n'

export function createLiveOutput(show: (text: string) => void): LiveOutput {
  let text = ''
  let isCut = false
  let lastFlush = -Infinity
  let timer: ReturnType<typeof setTimeout> | undefined

  const flush = () => {
    clearTimeout(timer)
    timer = undefined
    lastFlush = performance.now()
    show(isCut ? EARLIER_OUTPUT + text : text)
  }

  return {
    add(chunk) {
      text += chunk
      if (text.length > LONGEST_SHOWN) {
        // Half of it, so that not every further piece copies the text; and from the beginning of a line.
        const half = text.slice(-LONGEST_SHOWN / 2)
        text = half.slice(half.indexOf('\n') + 1)
        isCut = true
      }
      if (performance.now() - lastFlush >= FLUSH_MS) flush()
      else timer ??= setTimeout(flush, FLUSH_MS)
    },
    end: flush,
  }
}

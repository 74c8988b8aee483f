/**
 * The output of a running command on its way to the screen: the first piece at once, the later ones some sixteen
 * times a second, since each redraws the whole text.
 */
export interface LiveOutput {
  add(chunk: string): void
  /** Shows what is left. */
  end(): void
}

const FLUSH_MS = 60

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
      text += chunk
      if (performance.now() - lastFlush >= FLUSH_MS) flush()
      else timer ??= setTimeout(flush, FLUSH_MS)
    },
    end: flush,
  }
}

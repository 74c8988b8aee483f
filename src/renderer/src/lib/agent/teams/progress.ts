/** Shows what a teammate writes, but not with every token: all views of the team are drawn anew with each change. */
const STREAM_THROTTLE_MS = 200

export interface StreamedText {
  say(piece: string): void
  /** Shows at once all that was said so far. */
  flush(): void
  /** The next step begins with nothing said. */
  clear(): void
}

export function createStreamedText(show: (text: string) => void): StreamedText {
  let text = ''
  let timer: ReturnType<typeof setTimeout> | undefined
  const flush = () => {
    if (timer === undefined) return
    clearTimeout(timer)
    timer = undefined
    show(text)
  }
  return {
    flush,
    say(piece) {
      // A step after the first one begins with a blank line, which is not needed at the start of the text.
      text += text ? piece : piece.trimStart()
      timer ??= setTimeout(flush, STREAM_THROTTLE_MS)
    },
    clear() {
      flush()
      text = ''
    },
  }
}

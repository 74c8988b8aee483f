/**
 * Joins the pieces of a stream that arrive together. Models send thousands a second, each of a few letters, and the page
 * pays for a message far more than for its text.
 */
const GATHERED_MS = 8

export function gatherText(pass: (text: string) => void) {
  let text = ''
  let passedAt = 0

  const flush = () => {
    if (!text) return
    const gathered = text
    text = ''
    passedAt = performance.now()
    pass(gathered)
  }
  return {
    add(piece: string) {
      const isFirst = !text
      text += piece
      if (!isFirst) return
      // The first piece after a pause waits only for the rest of its packet.
      const wait = passedAt + GATHERED_MS - performance.now()
      if (wait > 0) setTimeout(flush, wait)
      else setImmediate(flush)
    },
    flush,
  }
}

/**
 * The text of a file, which may still have to be put together from pieces: in a file of 10 MB, each typed letter would
 * otherwise wait for a copy of the whole text. A plain string is a `FileText`, too.
 */
import { createPause, nextTask } from '../../base/pause.ts'

export interface FileText {
  readonly length: number
  toString(): string
  /** Puts the text together before `toString` needs it, without holding up the page. */
  prepare?(): Promise<void>
}

/** `write` gives the pieces of the text. It is called when the text is needed. */
export function laterText(length: number, write: () => Iterable<string>): FileText {
  let text: string | undefined
  return {
    length,
    toString() {
      text ??= Array.from(write()).join('')
      return text
    },
    async prepare() {
      if (text !== undefined) return
      const pause = createPause()
      const pieces: string[] = []
      for (const piece of write()) {
        pieces.push(piece)
        await pause()
      }
      await nextTask()
      text = pieces.join('')
      await nextTask()
    },
  }
}

export const isSameText = (one: FileText, other: FileText) => one === other || String(one) === String(other)

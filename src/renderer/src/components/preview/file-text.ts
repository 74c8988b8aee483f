/**
 * The text of a file, which may still have to be put together: in a file of 10 MB each letter that is typed would
 * otherwise wait for a copy of all others. A plain text is one, too.
 */
import { createPause, nextTask } from '../../base/pause.ts'

export interface FileText {
  readonly length: number
  toString(): string
  /** Puts it together beforehand, without holding up the page. */
  prepare?(): Promise<void>
}

/** `write` is called when the text is needed, and its pieces are what it consists of. */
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

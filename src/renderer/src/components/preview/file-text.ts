/**
 * The text of a file, which may still have to be put together: in a file of 10 MB each letter that is typed would
 * otherwise wait for a copy of all others. A plain text is one, too.
 */
import { createPause, nextTask } from '../../lib/pause.ts'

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

/** How many letters two texts have in common at their start, and how many of the others at their end. */
export function findSameEnds(one: string, other: string): { start: number; end: number } {
  const most = Math.min(one.length, other.length)
  const start = countSame(most, (from, to) => one.slice(from, to) === other.slice(from, to))
  const end = countSame(
    most - start,
    (from, to) =>
      one.slice(one.length - to, one.length - from) === other.slice(other.length - to, other.length - from),
  )
  return { start, end }
}

/** Compared in long pieces first: letter by letter takes twenty times as long. */
function countSame(most: number, isSame: (from: number, to: number) => boolean): number {
  let count = 0
  for (let length = 2 ** 16; length >= 1; length /= 2) {
    while (count + length <= most && isSame(count, count + length)) count += length
  }
  return count
}

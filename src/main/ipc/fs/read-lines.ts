import { LARGEST_READ, tooLarge } from '../../read-bytes.ts'
import { readOldText } from './old-encoding.ts'

export interface LineWindow {
  /** Counted from 1. */
  offset?: number | undefined
  /** 0 means no limit. */
  limit?: number | undefined
  /** In bytes. */
  most?: number | undefined
  anyEncoding?: boolean | undefined
}

export const toText = (bytes: Buffer, { anyEncoding }: LineWindow) =>
  anyEncoding ? readOldText(bytes).text : bytes.toString()

const LINE_FEED = 10

/** The lines of a window, each behind its number and a tab. Of a file of any length no more than these are kept. */
export async function takeLines(
  path: string,
  pieces: AsyncIterable<Buffer>,
  window: LineWindow,
): Promise<string> {
  const { offset = 1, limit, most = LARGEST_READ } = window
  const first = Math.max(offset, 1)
  const end = limit ? first + limit : Number.POSITIVE_INFINITY
  const kept: Buffer[] = []
  let length = 0
  let line = 1
  for await (const piece of pieces) {
    let position = 0
    const passLinesBefore = (limit: number) => {
      while (line < limit && position < piece.length) {
        const end = piece.indexOf(LINE_FEED, position)
        position = end < 0 ? piece.length : end + 1
        if (end >= 0) line++
      }
    }
    passLinesBefore(first)
    const start = position
    passLinesBefore(end)
    // Empty parts are not kept: each would hold its whole piece in memory, and a large file has thousands of them.
    if (position > start) kept.push(piece.subarray(start, position))
    length += position - start
    if (length > most) throw tooLarge(path, most)
    if (line >= end) break
  }
  if (line < first) return ''
  // The numbers count as well, since they take more room than empty lines themselves.
  if (length + (line - first) * `${line}\t`.length > LARGEST_READ) throw tooLarge(path, most)
  const text = toText(Buffer.concat(kept), window)
  // The line feed behind the last wanted line opens one that is not wanted.
  return numberLines(line >= end ? text.slice(0, -1) : text, first)
}

const JOINED_AT_ONCE = 1000

/** Joins some lines at a time, since a list of all lines takes up to a hundred times the room of a text. */
function numberLines(text: string, first: number): string {
  let numbered = ''
  let lines: string[] = []
  for (let start = 0, line = first; start <= text.length; line++) {
    const found = text.indexOf('\n', start)
    const end = found < 0 ? text.length : found
    lines.push(`${line}\t${text.slice(start, end)}`)
    start = end + 1
    if (lines.length < JOINED_AT_ONCE && start <= text.length) continue
    numbered += (numbered && '\n') + lines.join('\n')
    lines = []
  }
  return numbered
}

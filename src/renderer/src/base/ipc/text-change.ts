/** What `writeFile` is given in place of a whole text: what has changed in it, and which text it replaces. */
import { cutIntoPieces, HASHED_LENGTH } from '#shared/text-pieces.ts'

/** Describes only what differs between two texts of a file: writing 10 MB whole would hold up the page for a second. */
export async function describeChange(before: string, after: string) {
  const keeps = findSameEnds(before, after)
  const content = after.slice(keeps.start, after.length - keeps.end)
  return { replaces: await hashText(before), keeps, content }
}

/** The hash by which `writeFile` knows the text that it replaces. */
export async function hashText(text: string): Promise<string> {
  const encoder = new TextEncoder()
  // One buffer for all pieces: new memory for a long text would hold up the page.
  const room = new Uint8Array(Math.min(text.length, HASHED_LENGTH + 1) * 3)
  let hashes = ''
  for (const piece of cutIntoPieces(text, HASHED_LENGTH)) {
    const { written } = encoder.encodeInto(piece, room)
    const hash = await crypto.subtle.digest('SHA-256', room.subarray(0, written))
    for (const byte of new Uint8Array(hash)) hashes += byte.toString(16).padStart(2, '0')
  }
  return hashes
}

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

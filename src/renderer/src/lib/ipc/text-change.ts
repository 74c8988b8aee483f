import { hashText } from './tools/known-texts.ts'

/**
 * What has to be written to make one text of a file into another. Only what differs: a file of 10 MB would hold up the
 * page for a second.
 */
export async function describeChange(before: string, after: string) {
  const keeps = findSameEnds(before, after)
  const content = after.slice(keeps.start, after.length - keeps.end)
  return { replaces: await hashText(before), keeps, content }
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

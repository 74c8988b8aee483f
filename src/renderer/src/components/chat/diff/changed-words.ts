/** Which words of a changed line are changed, so that the eye finds them. */
import { type DiffLine, matchEqual } from './line-diff.ts'

export interface Piece {
  text: string
  isChanged: boolean
}

const WORDS = /[\p{L}\p{N}_]+|\s+|./gu
const MOST_WORDS = 200
/** Words longer than this count as if they had this length, so that the sums of `matchEqual` fit into 16 bits. */
const LONGEST_WEIGHED = 99
/** Two lines that have less in common are not versions of one line, and marks in them would only confuse. */
const LEAST_IN_COMMON = 0.3

/** In a changed stretch the removed lines come first; each is compared with the added line at the same place. */
export function findChangedWords(lines: DiffLine[]): Map<DiffLine, Piece[]> {
  const found = new Map<DiffLine, Piece[]>()
  for (let start = 0; start < lines.length; start++) {
    if (lines[start]?.type !== 'del') continue
    const endOf = (type: DiffLine['type'], from: number) => {
      let end = from
      while (lines[end]?.type === type) end++
      return end
    }
    const middle = endOf('del', start)
    const end = endOf('add', middle)
    for (let index = 0; index < Math.min(middle - start, end - middle); index++) {
      const before = lines[start + index]
      const after = lines[middle + index]
      const pieces = before && after && compareWords(before.text, after.text)
      if (pieces) found.set(before, pieces.before).set(after, pieces.after)
    }
    start = end - 1
  }
  return found
}

function compareWords(oldLine: string, newLine: string) {
  const before = oldLine.match(WORDS) ?? []
  const after = newLine.match(WORDS) ?? []
  if (before.length > MOST_WORDS || after.length > MOST_WORDS) return undefined
  const steps = matchEqual(before, after, (word) => Math.min(word.length, LONGEST_WEIGHED))
  const kept = steps.filter((step) => step.type === 'keep')
  const inCommon = kept.reduce((length, step) => length + (before[step.at]?.trim().length ?? 0), 0)
  const longest = Math.max(oldLine.trim().length, newLine.trim().length)
  if (inCommon < longest * LEAST_IN_COMMON) return undefined
  const keptBefore = new Set(kept.map((step) => step.at))
  const keptAfter = new Set(kept.map((step) => step.other))
  return { before: join(before, keptBefore), after: join(after, keptAfter) }
}

function join(words: string[], kept: Set<number>): Piece[] {
  const pieces: Piece[] = []
  for (const [index, text] of words.entries()) {
    const isChanged = !kept.has(index)
    const last = pieces.at(-1)
    if (last?.isChanged === isChanged) last.text += text
    else pieces.push({ text, isChanged })
  }
  return pieces
}

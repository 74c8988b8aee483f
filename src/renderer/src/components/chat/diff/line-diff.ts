/** What an edit changes, line by line. */
import { findChangedLines } from '../../../base/changed-lines.ts'

export interface DiffLine {
  type: 'keep' | 'add' | 'del'
  text: string
  /** Counted from 1, in the texts that were compared. */
  oldNum?: number
  newNum?: number
}

/** Unchanged lines away from a change are folded. */
export type DiffChunk =
  { type: 'lines'; lines: DiffLine[] } | { type: 'collapsed'; count: number; lines: DiffLine[] }

export function computeDiff(oldText: string, newText: string): DiffLine[] {
  const before = oldText.split('\n')
  const after = newText.split('\n')
  const lines: DiffLine[] = []
  let [oldAt, at] = [0, 0]
  const keepUntil = (oldEnd: number) => {
    while (oldAt < oldEnd) {
      lines.push({ type: 'keep', text: before[oldAt] ?? '', oldNum: ++oldAt, newNum: ++at })
    }
  }
  for (const { oldFrom, removed, added } of findChangedLines(before, after)) {
    keepUntil(oldFrom)
    for (const text of before.slice(oldAt, oldAt + removed))
      lines.push({ type: 'del', text, oldNum: ++oldAt })
    for (const text of after.slice(at, at + added)) lines.push({ type: 'add', text, newNum: ++at })
  }
  keepUntil(before.length)
  return lines
}

export interface Step {
  type: DiffLine['type']
  /** The place in the new list for "add", else in the old one. */
  at: number
  /** For "keep", the place in the new list. */
  other: number
}

/**
 * The fewest removals and additions that turn one list into the other; within a change the removals come first. `weigh`
 * gives whole numbers: where not all can be kept, the heavier texts are.
 */
export function matchEqual(before: string[], after: string[], weigh = (_text: string) => 1): Step[] {
  const width = after.length + 1
  /** For each pair of beginnings, how much they have in common. */
  const common = new Uint16Array((before.length + 1) * width)
  const at = (row: number, column: number) => common[row * width + column] ?? 0
  for (const [row, left] of before.entries()) {
    for (const [column, right] of after.entries()) {
      common[(row + 1) * width + column + 1] =
        left === right ? at(row, column) + weigh(left) : Math.max(at(row, column + 1), at(row + 1, column))
    }
  }
  const steps: Step[] = []
  let row = before.length
  let column = after.length
  while (row > 0 || column > 0) {
    if (row > 0 && column > 0 && before[row - 1] === after[column - 1]) {
      steps.push({ type: 'keep', at: --row, other: --column })
    } else if (column > 0 && (row === 0 || at(row, column - 1) >= at(row - 1, column))) {
      steps.push({ type: 'add', at: --column, other: -1 })
    } else {
      steps.push({ type: 'del', at: --row, other: -1 })
    }
  }
  return steps.reverse()
}

export function foldContext(lines: DiffLine[], context = 2): DiffChunk[] {
  const chunks: DiffChunk[] = []
  let run: DiffLine[] = []
  const endRun = () => {
    if (run.length > 2 * context + 1) {
      const hidden = run.slice(context, -context)
      chunks.push(
        { type: 'lines', lines: run.slice(0, context) },
        { type: 'collapsed', count: hidden.length, lines: hidden },
        { type: 'lines', lines: run.slice(-context) },
      )
    } else if (run.length) {
      chunks.push({ type: 'lines', lines: run })
    }
    run = []
  }
  for (const line of lines) {
    if (line.type === 'keep') {
      run.push(line)
      continue
    }
    endRun()
    const last = chunks.at(-1)
    if (last?.type === 'lines') last.lines.push(line)
    else chunks.push({ type: 'lines', lines: [line] })
  }
  endRun()
  return chunks
}

/** What "+3 −1" says: the lines that the diff shows as changed. */
export function countChanges(lines: DiffLine[]): { added: number; removed: number } {
  const count = (type: DiffLine['type']) => lines.filter((line) => line.type === type).length
  return { added: count('add'), removed: count('del') }
}

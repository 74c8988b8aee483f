/** What an edit changes, line by line. */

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

/** Comparing takes as many steps as one text's lines times the other's. */
const MOST_STEPS = 100_000

export function computeDiff(oldText: string, newText: string): DiffLine[] {
  const before = oldText.split('\n')
  const after = newText.split('\n')
  const most = Math.min(before.length, after.length)
  let start = 0
  while (start < most && before[start] === after[start]) start++
  let end = 0
  while (end < most - start && before.at(-1 - end) === after.at(-1 - end)) end++

  const keep = (count: number, oldStart: number, newStart: number) =>
    Array.from({ length: count }, (_, index): DiffLine => {
      const text = before[oldStart + index] ?? ''
      return { type: 'keep', text, oldNum: oldStart + index + 1, newNum: newStart + index + 1 }
    })
  return [
    ...keep(start, 0, 0),
    ...diffMiddle(before.slice(start, before.length - end), after.slice(start, after.length - end), start),
    ...keep(end, before.length - end, after.length - end),
  ]
}

/** Both lists begin at the same line. */
function diffMiddle(before: string[], after: string[], start: number): DiffLine[] {
  const removed = before.map((text, index): DiffLine => ({ type: 'del', text, oldNum: start + index + 1 }))
  const added = after.map((text, index): DiffLine => ({ type: 'add', text, newNum: start + index + 1 }))
  if (before.length * after.length > MOST_STEPS) return [...removed, ...added]
  return matchEqual(before, after).flatMap(({ type, at, other }) => {
    const line = type === 'add' ? added[at] : removed[at]
    if (!line) return []
    return [type === 'keep' ? { ...line, type, newNum: start + other + 1 } : line]
  })
}

export interface Step {
  type: DiffLine['type']
  /** In the new list for "add", else in the old one. */
  at: number
  /** Of "keep": its place in the new list. */
  other: number
}

/**
 * The fewest removals and additions that turn one list into the other; within a change the removals come first.
 * With `weigh`, whole numbers, what weighs more is rather kept.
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

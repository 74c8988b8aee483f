/** Where two texts differ, line by line, in as few lines as possible. */

/** `added` lines, from `from` on, take the place of `removed` lines, which began at `oldFrom`. */
export interface ChangedLines {
  oldFrom: number
  removed: number
  from: number
  added: number
}

/**
 * With more differences, a text counts as another text. The memory for comparing them grows with the square of their number.
 */
const MOST_DIFFERENCES = 2000

export function findChangedLines(before: readonly string[], after: readonly string[]): ChangedLines[] {
  const most = Math.min(before.length, after.length)
  let start = 0
  while (start < most && before[start] === after[start]) start++
  let end = 0
  while (end < most - start && before.at(-1 - end) === after.at(-1 - end)) end++

  const number = createNumbering()
  const old = number(before.slice(start, before.length - end))
  const current = number(after.slice(start, after.length - end))
  const kept = matchLines(old, current)
  const changes: ChangedLines[] = []
  let [oldFrom, from] = [0, 0]
  for (const [oldAt, at] of [...kept, [old.length, current.length] as const]) {
    const change = {
      oldFrom: start + oldFrom,
      removed: oldAt - oldFrom,
      from: start + from,
      added: at - from,
    }
    if (change.removed || change.added) changes.push(change)
    ;[oldFrom, from] = [oldAt + 1, at + 1]
  }
  return changes
}

/** Equal lines get the same number, which is compared at once. */
function createNumbering() {
  const numbers = new Map<string, number>()
  return (lines: readonly string[]) =>
    Int32Array.from(lines, (line) => {
      const number = numbers.get(line) ?? numbers.size
      numbers.set(line, number)
      return number
    })
}

/**
 * The pairs of lines that stay, by E. W. Myers, "An O(ND) difference algorithm" (1986): with each further difference it
 * goes as far as equal lines lead, on each diagonal of the table of all pairs. None when there are too many differences.
 */
function matchLines(before: Int32Array, after: Int32Array): [oldAt: number, at: number][] {
  const middle = Math.min(before.length + after.length, MOST_DIFFERENCES) + 1
  const reached = new Int32Array(2 * middle + 1)
  const reach: Reach = (diagonal) => reached[middle + diagonal] ?? 0
  /** `reached` as it was at the beginning of each round, to find the way back. */
  const rounds: Int32Array[] = []
  for (let count = 0; count < middle; count++) {
    rounds.push(reached.slice(middle - count - 1, middle + count + 2))
    for (let diagonal = -count; diagonal <= count; diagonal += 2) {
      let x = comesFromAbove(reach, diagonal, count) ? reach(diagonal + 1) : reach(diagonal - 1) + 1
      while (x < before.length && x - diagonal < after.length && before[x] === after[x - diagonal]) x++
      reached[middle + diagonal] = x
      if (x >= before.length && x - diagonal >= after.length) return goBack(count)
    }
  }
  return []

  function goBack(last: number): [number, number][] {
    const kept: [number, number][] = []
    let [x, y] = [before.length, after.length]
    for (let count = last; count >= 0; count--) {
      const round: Reach = (diagonal) => rounds[count]?.[count + 1 + diagonal] ?? 0
      const from = comesFromAbove(round, x - y, count) ? x - y + 1 : x - y - 1
      const fromX = count ? round(from) : 0
      const fromY = count ? fromX - from : 0
      while (x > fromX && y > fromY) kept.push([--x, --y])
      ;[x, y] = [fromX, fromY]
    }
    return kept.reverse()
  }
}

/** How many old lines the best way on a diagonal has behind it. */
type Reach = (diagonal: number) => number

const comesFromAbove = (reach: Reach, diagonal: number, count: number) =>
  diagonal === -count || (diagonal !== count && reach(diagonal - 1) < reach(diagonal + 1))

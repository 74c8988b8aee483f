/** The shortest way from one list to another: `{ kind: 'same' | 'old' | 'new', items }`. */
const MOST_STEPS = 6000

export function findDifference(before, after) {
  let start = 0
  while (start < before.length && start < after.length && before[start] === after[start]) start += 1
  let end = 0
  while (
    end < before.length - start &&
    end < after.length - start &&
    before.at(-1 - end) === after.at(-1 - end)
  )
    end += 1
  const steps = [
    ...before.slice(0, start).map((item) => ['same', item]),
    ...walk(before.slice(start, before.length - end), after.slice(start, after.length - end)),
    ...before.slice(before.length - end).map((item) => ['same', item]),
  ]
  const groups = []
  for (const [kind, item] of steps) {
    if (groups.at(-1)?.kind === kind) groups.at(-1).items.push(item)
    else groups.push({ kind, items: [item] })
  }
  return groups
}

/**
 * Finds the shortest way as Myers does: for no change, then one, two and so on, it notes how far one gets on each diagonal.
 */
function walk(before, after) {
  const reached = new Map([[1, 0]])
  const trace = []
  const most = Math.min(before.length + after.length, MOST_STEPS)
  for (let changes = 0; changes <= most; changes += 1) {
    trace.push(new Map(reached))
    for (let line = -changes; line <= changes; line += 2) {
      const isDown = line === -changes || (line !== changes && reached.get(line - 1) < reached.get(line + 1))
      let x = isDown ? reached.get(line + 1) : reached.get(line - 1) + 1
      while (x < before.length && x - line < after.length && before[x] === after[x - line]) x += 1
      reached.set(line, x)
      if (x >= before.length && x - line >= after.length) return goBack(before, after, trace)
    }
  }
  // With more changes than `MOST_STEPS` the texts have little in common, and all counts as replaced.
  return [...before.map((item) => ['old', item]), ...after.map((item) => ['new', item])]
}

function goBack(before, after, trace) {
  const steps = []
  let [x, y] = [before.length, after.length]
  for (let changes = trace.length - 1; changes >= 0; changes -= 1) {
    const reached = trace[changes]
    const line = x - y
    const isDown = line === -changes || (line !== changes && reached.get(line - 1) < reached.get(line + 1))
    const from = isDown ? line + 1 : line - 1
    const fromX = reached.get(from)
    const fromY = fromX - from
    while (x > fromX && y > fromY) {
      x -= 1
      y -= 1
      steps.push(['same', before[x]])
    }
    if (changes === 0) break
    steps.push(isDown ? ['new', after[fromY]] : ['old', before[fromX]])
    x = fromX
    y = fromY
  }
  return steps.toReversed()
}

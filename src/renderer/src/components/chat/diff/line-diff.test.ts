/*
 * Checks the path from two texts to a diff on screen: comparing lines, counting and folding them,
 * and marking words within changed lines. Results are written as short strings, so an expected
 * value shows order and line numbers at once.
 */
import { expect, test } from 'vitest'
import { findChangedWords } from './changed-words.ts'
import { computeDiff, countChanges, foldContext } from './line-diff.ts'

/** A diff as text, such as "k1,1 d2 a2": what happens to each line, and its numbers. */
const diff = (before: string, after: string) =>
  computeDiff(before, after)
    .map(({ type, oldNum, newNum }) => type[0] + [oldNum, newNum].filter(Boolean).join(','))
    .join(' ')
/**
 * Every row has its own number, so no two rows of one text are equal.
 */
const rows = (count: number, name = 'line') =>
  Array.from({ length: count }, (_, row) => `${name} ${row}`).join('\n')

// Kept lines carry both numbers, removed ones the old and added ones the new.
test.each([
  ['a change lists what is removed first', 'a\nb\nc', 'a\nx\nc', 'k1,1 d2 a2 k3,3'],
  ['an empty text is one empty line', '', 'x', 'd1 a1'],
  ['a line break at the end is a line', 'a\n', 'a', 'k1,1 d2'],
  ['line ends count', 'a\r\nb', 'a\nb', 'd1 a1 k2,2'],
])('%s', (_name, before, after, expected) => expect(diff(before, after)).toBe(expected))

test('a long text with few changes shows these alone, and another text is listed behind the old one', () => {
  const long = rows(9000)
  // Matches the numbers that end in 50, from 50 to 8950: 90 of the 9000 lines.
  const changed = long.replaceAll(/line \d*50$/gm, 'new')
  expect(countChanges(computeDiff(long, changed))).toEqual({ added: 90, removed: 90 })
  const lines = computeDiff(long, rows(9000, 'new'))
  expect(countChanges(lines)).toEqual({ added: 9000, removed: 9000 })
  // The first added line stands at index 9000, so all removed lines come before it.
  expect(lines.findIndex((line) => line.type === 'add')).toBe(9000)
})

// With a context of 2, a run is folded only above 5 lines: 6 lines keep two at each end and hide
// 2.
test.each([
  [3, ['lines 3']],
  [5, ['lines 5']],
  [6, ['lines 2', 'collapsed 2', 'lines 2']],
])('of %i unchanged lines, those away from a change are folded', (count, chunks) => {
  const folded = foldContext(computeDiff(rows(count), rows(count)))
  expect(folded.map(({ type, lines }) => `${type} ${lines.length}`)).toEqual(chunks)
})

test('changed words are marked, unless hardly anything is the same', () => {
  const marked = (before: string, after: string) =>
    [...findChangedWords(computeDiff(before, after)).values()].map((pieces) =>
      pieces.map(({ text, isChanged }) => (isChanged ? `[${text}]` : text)).join(''),
    )
  expect(marked("toContain('2025')", 'toContain(day)')).toEqual(["toContain(['2025'])", 'toContain([day])'])
  // Where not everything can be matched, words are matched rather than punctuation.
  expect(marked('return order.closedAt.toISO(0, 10)', 'return dayIn(x.tz, order.closedAt)')).toEqual([
    'return order.closedAt[.toISO(0, 10])',
    'return[ dayIn(x.tz,] order.closedAt)',
  ])
  // Only a space is common here, which counts as 0 once trimmed, below 30% of the 15 characters of
  // the longer line.
  expect(marked('return closedAt', 'const mail = 1')).toEqual([])
})

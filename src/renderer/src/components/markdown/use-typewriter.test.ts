/*
 * Follows nextLength from zero until the whole text shows, and bounds one step of a huge text.
 */
import { expect, test } from 'vitest'
import { nextLength } from './use-typewriter.ts'

test.each([
  [2, [2]],
  [100, [12, 23, 33, 42, 49, 56, 62, 67, 71, 75, 78, 81, 84, 87, 90, 93, 96, 99, 100]],
])('%i waiting characters show fast, and slower near the end', (full, lengths) => {
  // With 100 waiting, 12 show first, then 11 of the remaining 88.
  const shown = [nextLength(0, full)]
  while ((shown.at(-1) ?? full) < full) shown.push(nextLength(shown.at(-1) ?? 0, full))
  expect(shown).toEqual(lengths)
})

test('a flood shows in portions that the page can draw', () => {
  expect(nextLength(0, 1_000_000)).toBeLessThan(5_000)
})

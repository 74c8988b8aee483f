/*
 * Checks the two pure functions behind the numbers of the skills list: how installs are shortened,
 * and which page numbers are offered.
 */
import { expect, test } from 'vitest'
import { formatInstalls } from '../src/components/skills/format-installs.ts'
import { pageNumbers } from '../src/components/skills/page-numbers.ts'

test('installs are shown with one decimal at most', () => {
  // The unit is chosen before rounding, so 999,999 gives `1000.0K`. 1.15 is stored slightly too
  // small and becomes 1.1, while 1.25 is exact and becomes 1.3.
  const installs = [999, 1000, 1150, 1250, 999_999, 1_000_000, 2_500_000]
  expect(installs.map(formatInstalls)).toEqual(['999', '1.0K', '1.1K', '1.3K', '1000.0K', '1.0M', '2.5M'])
})

// At most seven numbers are offered. The window has the page in its middle, as 7 to 13 for page
// 10, and is shifted at both ends.
test.each([
  [1, 3, [1, 2, 3]],
  [3, 20, [1, 2, 3, 4, 5, 6, 7]],
  [10, 20, [7, 8, 9, 10, 11, 12, 13]],
  [18, 20, [14, 15, 16, 17, 18, 19, 20]],
])('page %i of %i offers its neighbours', (page, count, offered) =>
  expect(pageNumbers(page, count)).toEqual(offered),
)

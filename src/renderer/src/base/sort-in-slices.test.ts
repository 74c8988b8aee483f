/*
 * Checks the sliced sort against the built-in stable one, on input long enough to need several
 * rounds of merging.
 */
import { expect, test } from 'vitest'
import { sortInSlices } from './sort-in-slices.ts'

test('a long list comes out as from any other sorting, with equals in their old order', async () => {
  // 5400 items make six runs; the values repeat after 100 places, so ties also fall across runs.
  const items = Array.from({ length: 5400 }, (_, place) => ({ place, value: (place * 7919) % 100 }))
  const compare = (one: { value: number }, other: { value: number }) => one.value - other.value
  expect(await sortInSlices(items, compare)).toEqual(items.toSorted(compare))
})

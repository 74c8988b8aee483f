/*
 * Checks findNeighbour against rows of sessions, active id, step and expected id.
 */
import { expect, test } from 'vitest'
import { findNeighbour } from './find-neighbour.ts'

/**
 * Pinned has the middle time, so time alone would give recent, pinned, old. Only the pin puts it
 * first.
 */
const old = { id: 'old', updatedAt: 1 }
const recent = { id: 'recent', updatedAt: 3 }
const pinned = { id: 'pinned', updatedAt: 2, pinned: true }

// With the order pinned, recent, old, a step of -1 from pinned gives (0 - 1 + 3) % 3 = 2, which is
// old.
test.each([
  ['the latest change follows what is pinned', [old, recent, pinned], 'pinned', 1, 'recent'],
  ['upwards from the first comes the last', [old, recent, pinned], 'pinned', -1, 'old'],
  ['downwards from the last comes the first', [old, recent, pinned], 'old', 1, 'pinned'],
  ['a single one has no neighbour', [old], 'old', 1, undefined],
  ['from none, downwards leads to the first', [old, recent], null, 1, 'recent'],
  ['from none, upwards leads to the last', [old, recent, pinned], null, -1, 'old'],
  ['from none, a single one is found', [old], null, -1, 'old'],
  ['there may be none at all', [], null, 1, undefined],
] as const)('%s', (_name, sessions, active, step, expected) =>
  expect(findNeighbour([...sessions], active, step)).toBe(expected),
)

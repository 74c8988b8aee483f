/*
 * Feeds pieces from nothing to 70,000 bytes into the reader, once with exactly the room for them
 * and once with a byte less.
 */
import { expect, test } from 'vitest'
import { readAtMost } from './at-most.ts'

test('pieces of every size are joined until they are too many', async () => {
  const pieces = [0, 1, 1, 5, 3000, 1, 0, 70_000, 7].map((length, index) => Buffer.alloc(length, index))
  async function* send() {
    yield* pieces
  }
  const all = Buffer.concat(pieces)
  const refuse = () => new Error('too many')
  expect(all.equals(await readAtMost(send(), all.length, refuse))).toBe(true)
  await expect(readAtMost(send(), all.length - 1, refuse)).rejects.toThrow('too many')
})

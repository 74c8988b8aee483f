/*
 * Passes values that plain JSON would lose or bloat through `encode` and straight back through
 * `decode`, with no socket between them.
 */
import { expect, test } from 'vitest'
import { decode, encode } from './codec.ts'

test.each([
  [
    'a patch that clears a field',
    { patch: { title: undefined, pinned: null, count: 0 }, list: [1, undefined] },
  ],
  ['no value at all', undefined],
  ['numbers without a JSON form', { timeout: Number.NaN, limits: [Infinity, -Infinity] }],
  [
    'bytes between other values',
    { first: new Uint8Array([0, 255, 10]), name: '图片 🖼', rest: [new Uint8Array(0)] },
  ],
  [
    'long texts beside short ones',
    [
      `\ufeff${'图\0'.repeat(600_000)}`,
      'short',
      { half: `\ud83d${'x'.repeat(1_100_000)}` },
      new Uint8Array(3),
    ],
  ],
  ['keys that mean something to the language', JSON.parse('{"__proto__":{"a":1},"constructor":null}')],
])('%s crosses unchanged', (_name, value) => {
  // `toStrictEqual` tells a key that holds undefined from a missing one, so a dropped `title`
  // fails here.
  expect(decode(encode(value))).toStrictEqual(value)
})

test('a buffer of the host crosses as its bytes alone', () => {
  const frame = encode({ content: Buffer.alloc(1000, 7) })
  // Four bytes of length and 1000 of content leave at most 95 for the JSON text; a list of numbers
  // would not fit.
  expect(frame.length).toBeLessThan(1100)
  expect(decode(frame)).toEqual({ content: new Uint8Array(1000).fill(7) })
})

/*
 * Checks that cutting skips whole line breaks, so later lines don't shift.
 */
import { expect, test } from 'vitest'
import { cutPieces } from './token-lines.ts'

test.each(['\n', '\r\n'])('colours stay on their words where lines end with %j', (lineEnd) => {
  const code = ['let a', 'let b', ''].join(lineEnd)
  // Three characters of kind 2, "let" as a keyword, then two uncoloured.
  const line = [3, 2, 2, 0]
  const pieces = cutPieces(code, [line, line])
  expect(pieces.filter(({ kind }) => kind === 'keyword').map(({ text }) => text)).toEqual(['let', 'let'])
  expect(pieces.map(({ text }) => text).join('')).toBe(code)
})

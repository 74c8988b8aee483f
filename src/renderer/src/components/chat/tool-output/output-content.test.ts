/*
 * Checks how a tool result is split into its text and the question whether it has pictures.
 */
import { expect, test } from 'vitest'
import type { ToolResultContent } from '../../../base/api/messages.ts'
import { hasImageBlocks, outputAsString } from './output-content.ts'

const text = (content: string) => ({ type: 'text' as const, text: content })
const image = { type: 'image' as const, source: { url: 'https://localhost/a.png' } }

// Texts around a picture are joined by a line break; a picture alone gives undefined, not an empty
// string.
test.each<[ToolResultContent | undefined, string | undefined, boolean]>([
  [undefined, undefined, false],
  ['plain', 'plain', false],
  [[text('a'), image, text('b')], 'a\nb', true],
  [[image], undefined, true],
])('the text and the pictures of %j', (output, expected, hasImages) => {
  expect([outputAsString(output), hasImageBlocks(output)]).toEqual([expected, hasImages])
})

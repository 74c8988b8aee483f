/*
 * Three reports of one full context must all give 8510: 10 + 8000 + 500 is summed, while a given
 * `contextTokens` is taken as it is.
 */
import { expect, test } from 'vitest'
import { contextTokensOf } from './usage.ts'

test.each([
  ['beside the input', { inputTokens: 10, cacheReadTokens: 8000, cacheCreationTokens: 500 }],
  ['as input', { inputTokens: 8510 }],
  ['as input, and again by itself', { inputTokens: 8510, contextTokens: 8510, cacheReadTokens: 8000 }],
])('the context is as full with a cache that a service counts %s', (_name, usage) => {
  expect(contextTokensOf({ ...usage, outputTokens: 1 })).toBe(8510)
})

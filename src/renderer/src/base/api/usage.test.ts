import { expect, test } from 'vitest'
import type { TokenUsage } from './messages.ts'
import { estimateTokens } from './token-estimate.ts'
import { calculateCost, formatCost, formatTokens, usageToPay } from './usage.ts'

const priced = { id: 'm', name: 'M', enabled: true, inputPrice: 3, outputPrice: 15 }

test.each<[string, Partial<TokenUsage>, number]>([
  ['without a cache', { inputTokens: 1000, outputTokens: 500 }, 0.0105],
  ['cached tokens beside the input', { inputTokens: 100, cacheReadTokens: 9000, outputTokens: 200 }, 0.006],
  ['cached tokens within the input', { inputTokens: 10_000, cacheReadTokens: 8000 }, 0.0084],
  ['writing to the cache', { cacheCreationTokens: 4000 }, 0.015],
  [
    'more read from the cache than the prompt holds',
    { contextTokens: 20_000, cacheReadTokens: 30_000 },
    0.009,
  ],
])('the cost %s', (_name, usage, dollars) => {
  expect(calculateCost({ inputTokens: 0, outputTokens: 0, ...usage }, priced)).toBeCloseTo(dollars, 10)
})

const request = { inputTokens: 100, cacheReadTokens: 50, cacheCreationTokens: 4000, contextTokens: 4150 }
const timing = { totalMs: 1 }

test.each<[string, Partial<TokenUsage>, number]>([
  ['one request pays once for what it wrote to the cache', request, 0.015315],
  [
    'several pay for all their input',
    { inputTokens: 10_000, contextTokens: 500, requestTimings: [timing, timing] },
    0.03,
  ],
])('of a stored answer %s', (_name, usage, dollars) => {
  expect(calculateCost(usageToPay({ inputTokens: 0, outputTokens: 0, ...usage }), priced)).toBeCloseTo(
    dollars,
    10,
  )
})

test('a free model costs nothing, and one without prices has no cost', () => {
  const usage = { inputTokens: 1, outputTokens: 1 }
  expect(calculateCost(usage, { ...priced, inputPrice: 0, outputPrice: 0 })).toBe(0)
  expect(calculateCost(usage, { ...priced, outputPrice: undefined })).toBeNull()
})

test.each([
  [0, '0'],
  [999, '999'],
  [1000, '1.0k'],
  [1150, '1.2k'],
  [9999, '10.0k'],
  [12_500, '13k'],
  [999_999, '1000k'],
  [1_234_567, '1.23M'],
  [9_999_999, '10.00M'],
  [12_345_678, '12.3M'],
])('%d tokens are shown as %s', (count, text) => expect(formatTokens(count)).toBe(text))

test.each([
  [0, '<$0.001'],
  [0.001, '$0.001'],
  [0.0099996, '$0.010'],
  [0.0105, '$0.01'],
  [1.5, '$1.50'],
])('%d dollars are shown as %s', (dollars, text) => expect(formatCost(dollars)).toBe(text))

test.each([
  ['', 0],
  ['hello world', 2],
  ['<|endoftext|>', 1],
  ['<|im_start|>', 6],
])('the text "%s" has %d tokens', async (text, tokens) => expect(await estimateTokens(text)).toBe(tokens))

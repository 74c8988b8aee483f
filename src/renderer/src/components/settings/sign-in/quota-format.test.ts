/*
 * Checks the quota wording against the real English texts, without starting i18next. The tables
 * pair an input with the full expected string, mostly at the edges: missing fields, zero, and
 * values that rounding carries into the next unit.
 */
import type { TFunction } from 'i18next'
import { expect, test } from 'vitest'
import type { QuotaInfo, QuotaWindow } from '#shared/services/api-proxy.ts'
import { provider } from '../../../locales/en/settings/provider.ts'
import { fillText } from '../../../locales/fill.ts'
import { formatCredits, formatDurationMinutes, formatPercent, formatQuotaWindow } from './quota-format.ts'

/**
 * Takes the place of i18next's t. It cuts off the 'provider.' prefix and fills in the English
 * text, so rewording that text changes the results here.
 */
const t = ((key: string, values: Record<string, unknown> = {}) =>
  fillText(provider[key.replace('provider.', '') as 'title'], values)) as unknown as TFunction<'settings'>

// 2939 minutes are 2 days and 59 minutes; with no full hour left over, only '2d' remains.
test.each([
  [0, '0m'],
  [-3, '0m'],
  [59, '59m'],
  [59.5, '1h'],
  [90, '1h 30m'],
  [1439, '23h 59m'],
  [1441, '1d'],
  [1500, '1d 1h'],
  [2939, '2d'],
  [Number.NaN, undefined],
])('%s minutes last %s', (minutes, text) => expect(formatDurationMinutes(minutes)).toBe(text))

// 4000 seconds are 66.7 minutes, rounded up to 67, hence '1h 7m'.
test.each<[QuotaWindow | undefined, string]>([
  [undefined, '-'],
  [{}, '-'],
  [{ usedPercent: 42, windowMinutes: 300, resetAfterSeconds: 4000 }, '42% · Window 5h · Resets in 1h 7m'],
  [{ resetAfterSeconds: 0, resetAt: 'soon' }, 'Resets in 1m'],
  [{ resetAfterSeconds: 61 }, 'Resets in 2m'],
  [{ resetAt: 'soon' }, 'Resets at soon'],
])('a window %j reads "%s"', (window, text) => expect(formatQuotaWindow(window, t, 'en')).toBe(text))

test.each<[QuotaInfo['credits'], string]>([
  [undefined, '-'],
  [{ unlimited: true, balance: 5 }, 'Unlimited'],
  [{ balance: 0 }, 'Balance: 0'],
  [{ balance: 12.499 }, 'Balance: 12.5'],
  [{ hasCredits: false }, 'No credits'],
  [{ hasCredits: true }, '-'],
])('credits %j read "%s"', (credits, text) =>
  expect(formatCredits({ type: 'codex', fetchedAt: 0, ...(credits && { credits }) }, t)).toBe(text),
)

test('a percentage has one decimal at most', () => {
  // map also passes an index, which formatPercent ignores because it takes one parameter.
  expect([12, 12.34, 0.04].map(formatPercent)).toEqual(['12%', '12.3%', '0%'])
})

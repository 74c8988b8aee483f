import { expect, test } from 'vitest'
import { readRetryAfter } from './retry-after.ts'

const date = 'Thu, 31 Dec 2026 10:00:00 GMT'

test.each([
  [{ 'retry-after': '37' }, '', 37_000],
  [{ 'retry-after': 'Thu, 31 Dec 2026 10:01:30 GMT', date }, '', 90_000],
  [{ 'retry-after': 'Thu, 31 Dec 2026 09:59:00 GMT', date }, '', undefined],
  [{ 'retry-after': 'soon' }, '', undefined],
  [{}, 'Quota exceeded. Please retry in 34.074824224s.", "status": "RESOURCE_EXHAUSTED"', 34_075],
  [{}, 'Rate limit reached: Limit 30000. Please try again in 20ms. Visit', 20],
  [{}, 'Please try again in 1h2m3.5s.', 3_723_500],
  [{}, 'Please try again in a minute', undefined],
])('%j, "%s": %s ms', (headers, reason, ms) => {
  expect(readRetryAfter(headers, reason)).toBe(ms)
})

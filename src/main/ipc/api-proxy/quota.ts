/*
 * Turns the x-codex- headers of a response into one quota object. The header map is normalized
 * first, then each field is read from it as text, number or yes/no. What is missing or unreadable
 * is left out, from a single field up to a whole window or the credits. Without such a header the
 * result is undefined, and streamRequest then emits no quota event.
 */
import type { IncomingHttpHeaders } from 'node:http'
import type { QuotaInfo, QuotaWindow } from '#shared/services/api-proxy.ts'

/** The account quota that some servers report in the headers of every response. */
export function extractCodexQuota(headers: IncomingHttpHeaders): QuotaInfo | undefined {
  const values = normalizeHeaderMap(headers)
  if (!Object.keys(values).some((name) => name.startsWith('x-codex-'))) return undefined
  const read = (name: string) => values[`x-codex-${name}`]

  const window = (name: string) =>
    unlessEmpty<QuotaWindow>({
      usedPercent: parseNumber(read(`${name}-used-percent`)),
      windowMinutes: parseNumber(read(`${name}-window-minutes`)),
      resetAt: read(`${name}-reset-at`),
      resetAfterSeconds: parseNumber(read(`${name}-reset-after-seconds`)),
    })

  // Spreading undefined adds nothing, so when no field has a value the object still carries type
  // and fetchedAt.
  return {
    ...unlessEmpty({
      planType: read('plan-type'),
      primary: window('primary'),
      secondary: window('secondary'),
      primaryOverSecondaryLimitPercent: parseNumber(read('primary-over-secondary-limit-percent')),
      credits: unlessEmpty({
        hasCredits: parseBoolean(read('credits-has-credits')),
        balance: parseNumber(read('credits-balance')),
        unlimited: parseBoolean(read('credits-unlimited')),
      }),
    }),
    type: 'codex',
    fetchedAt: Date.now(),
  }
}

function normalizeHeaderMap(headers: IncomingHttpHeaders): Record<string, string> {
  const values: Record<string, string> = {}
  for (const [name, given] of Object.entries(headers)) {
    // Of a list the first value counts. An empty value is dropped below and so reads as absent.
    const value = Array.isArray(given) ? given[0] : given
    if (value) values[name.toLowerCase()] = value
  }
  return values
}

function parseNumber(text: string | undefined): number | undefined {
  // Number('') is 0, so empty text becomes NaN first: "42.5" gives 42.5, "n/a" gives undefined.
  const number = text ? Number(text) : Number.NaN
  return Number.isFinite(number) ? number : undefined
}

function parseBoolean(text: string | undefined): boolean | undefined {
  const word = text?.trim().toLowerCase() ?? ''
  if (['true', '1', 'yes'].includes(word)) return true
  return ['false', '0', 'no'].includes(word) ? false : undefined
}

/** Without the fields that have no value; undefined when none has. */
function unlessEmpty<Fields extends object>(fields: Fields): Fields | undefined {
  // Only undefined counts as missing; a 0 or a false stays.
  const present = Object.entries(fields).filter(([, value]) => value !== undefined)
  return present.length ? (Object.fromEntries(present) as Fields) : undefined
}

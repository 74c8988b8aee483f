/** An account's quota in words. Every field may be missing; what says nothing is left out. */
import type { TFunction } from 'i18next'
import type { QuotaInfo, QuotaWindow } from '#shared/services/api-proxy.ts'

type Translate = TFunction<'settings'>

const NOTHING = '-'

/**
 * Joins up to three parts: share used, length of the window, time of the reset. A missing value
 * yields undefined or false, which the filter drops; if nothing remains, the dash is returned.
 */
export function formatQuotaWindow(window: QuotaWindow | undefined, t: Translate, language: string): string {
  const { usedPercent, windowMinutes, resetAfterSeconds, resetAt } = window ?? {}
  const length = formatDurationMinutes(windowMinutes)
  // Rounded up, since a minute that has begun still has to pass.
  const rest =
    isNumber(resetAfterSeconds) && formatDurationMinutes(Math.max(1, Math.ceil(resetAfterSeconds / 60)))
  // Used only when resetAfterSeconds is no finite number. Otherwise rest is at least '1m', never
  // empty, and goes first.
  const end = resetAt && formatResetAt(resetAt, language)
  const parts = [
    formatPercent(usedPercent),
    length && t('provider.codexQuotaWindow', { time: length }),
    rest
      ? t('provider.codexQuotaResetIn', { time: rest })
      : end && t('provider.codexQuotaResetAt', { time: end }),
  ]
  return parts.filter(Boolean).join(' · ') || NOTHING
}

/**
 * The order decides: unlimited hides a balance, and a balance, even 0, goes before hasCredits.
 * Without a balance, only an explicit false reads as no credits; true or a missing value gives the
 * dash.
 */
export function formatCredits({ credits }: QuotaInfo, t: Translate): string {
  if (credits?.unlimited) return t('provider.codexQuotaUnlimited')
  if (isNumber(credits?.balance)) {
    return t('provider.codexQuotaBalance', { balance: round(credits.balance, 2) })
  }
  return credits?.hasCredits === false ? t('provider.codexQuotaNone') : NOTHING
}

/**
 * Returns undefined rather than a dash, so that a caller can drop the part or choose its own
 * filler.
 */
export const formatPercent = (value: number | undefined) =>
  isNumber(value) ? `${round(value, 1)}%` : undefined

/** The two largest units: days and hours, or hours and minutes. */
export function formatDurationMinutes(minutes: number | undefined): string | undefined {
  if (!isNumber(minutes)) return undefined
  // Rounded before it is split, so 59.5 becomes 60 and reads '1h', not '60m'. Negative values end
  // at 0.
  const whole = Math.max(0, Math.round(minutes))
  if (whole < 60) return `${whole}m`
  const [days, hours, rest] = [Math.floor(whole / 1440), Math.floor((whole % 1440) / 60), whole % 60]
  // A smaller unit of 0 is falsy and left out. 1500 gives 1 day and 1 hour, '1d 1h'; 1441 gives 1
  // day and 0 hours, '1d', and its odd minute is not shown.
  const [large, small] = days > 0 ? [`${days}d`, hours && `${hours}h`] : [`${hours}h`, rest && `${rest}m`]
  return small ? `${large} ${small}` : large
}

/**
 * A text that Date cannot read is returned unchanged; other times are shown in the local time
 * zone.
 */
function formatResetAt(text: string, language: string): string {
  const time = new Date(text)
  return Number.isNaN(time.getTime()) ? text : time.toLocaleString(language)
}

/**
 * Number.isFinite converts nothing, so undefined, NaN and the infinities are all turned away.
 */
const isNumber = (value: number | undefined): value is number => Number.isFinite(value)

/** Halves go up. */
const round = (value: number, decimals: number) => Math.round(value * 10 ** decimals) / 10 ** decimals

/**
 * How times and schedules read in the views of the jobs. The components that use this are drawn anew with another language.
 */
import { type CronJob, type CronRun, CUT_OFF, MISSED } from '#shared/services/jobs.ts'
import { texts } from '../../locales/texts.ts'

const SECOND = 1000
const MINUTE = 60 * SECOND
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

const say = (key: 'justNow' | 'day.today' | 'day.yesterday') => texts.t(key, { ns: 'jobs' })

type Form = Intl.DateTimeFormatOptions
const FORMS = {
  time: { hour: 'numeric', minute: '2-digit' },
  exactTime: { hour: 'numeric', minute: '2-digit', second: '2-digit' },
  dateAndTime: {
    ...{ year: 'numeric', month: 'numeric', day: 'numeric' },
    ...{ hour: 'numeric', minute: '2-digit', second: '2-digit' },
  },
  dayAndTime: { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' },
  day: { month: 'short', day: 'numeric', weekday: 'short' },
  longDay: { month: 'long', day: 'numeric', weekday: 'short' },
  month: { year: 'numeric', month: 'long' },
  weekday: { weekday: 'narrow' },
} satisfies Record<string, Form>

/** Kept, since a format takes longer to make than a card to draw. */
const formats = new Map<string, Intl.DateTimeFormat>()

export function formatDate(time: number | Date, form: keyof typeof FORMS): string {
  // A damaged job may name a time that no calendar has. It shows as a dash, so that the other jobs can still be drawn.
  if (Number.isNaN(new Date(time).getTime())) return '–'
  const key = `${texts.language} ${form}`
  const format = formats.get(key) ?? new Intl.DateTimeFormat(texts.language, FORMS[form])
  formats.set(key, format)
  return format.format(time)
}

export function startOfDay(time: number | Date): number {
  return new Date(time).setHours(0, 0, 0, 0)
}

/** 0 for today, 1 for yesterday. Days need not have 24 hours. */
const daysAgo = (time: number) => Math.round((startOfDay(Date.now()) - startOfDay(time)) / DAY)

export function formatDay(time: number): string {
  const days = daysAgo(time)
  if (days === 0) return say('day.today')
  return days === 1 ? say('day.yesterday') : formatDate(time, 'day')
}

/** The time of day, with the date unless it is today. */
export const formatStart = (time: number): string =>
  formatDate(time, daysAgo(time) === 0 ? 'exactTime' : 'dayAndTime')

export function formatMissed(time: number): string {
  const days = daysAgo(time)
  const clock = formatDate(time, 'time')
  if (days > 1) return formatDate(time, 'dayAndTime')
  return texts.t(days === 0 ? 'todayAt' : 'yesterdayAt', { ns: 'jobs', time: clock })
}

export function formatRelative(time: number): string {
  const elapsed = Date.now() - time
  if (elapsed < MINUTE) return say('justNow')
  if (elapsed < HOUR) return texts.t('minutesAgo', { ns: 'jobs', count: Math.floor(elapsed / MINUTE) })
  if (elapsed < DAY) return texts.t('hoursAgo', { ns: 'jobs', count: Math.floor(elapsed / HOUR) })
  return formatDate(time, 'dateAndTime')
}

/** "30s", "30m", "1.5h", "2.0d" */
export function formatInterval(ms: number): string {
  if (ms < MINUTE) return `${Math.round(ms / SECOND)}s`
  if (ms < HOUR) return `${Math.round(ms / MINUTE)}m`
  return ms < DAY ? `${(ms / HOUR).toFixed(1)}h` : `${(ms / DAY).toFixed(1)}d`
}

/** "59s", "1m", "1m5s", "2h15m" */
export function formatDuration(ms: number): string {
  const seconds = Math.floor(ms / SECOND)
  if (seconds < 60) return `${seconds}s`
  const minutes = Math.floor(seconds / 60)
  if (minutes < 60) return seconds % 60 ? `${minutes}m${seconds % 60}s` : `${minutes}m`
  return `${Math.floor(minutes / 60)}h${minutes % 60}m`
}

export function scheduleLabel({ kind, at, every, expr }: CronJob['schedule']): string {
  if (kind === 'at') return at ? formatDate(at, 'dateAndTime') : '—'
  if (kind === 'cron') return expr || '—'
  return every ? texts.t('every', { ns: 'jobs', interval: formatInterval(every) }) : '—'
}

/** The error of a run as it was stored. Only `MISSED` and `CUT_OFF` are put into the user's language here. */
export function errorOf({ error }: CronRun): string | undefined {
  if (error === MISSED) return texts.t('missedRun', { ns: 'jobs' })
  return error === CUT_OFF ? texts.t('cutOff', { ns: 'jobs' }) : error
}

export const durationOf = ({ startedAt, finishedAt }: CronRun): number | undefined =>
  finishedAt === undefined ? undefined : finishedAt - startedAt

/** What an agent does now. Tools have the same name in every language. */
export const nameStep = (step: string): string =>
  step === 'initializing' || step === 'thinking' ? texts.t(`step.${step}`, { ns: 'jobs' }) : step

/** The schedules that models give. They count from now, since models know at most the date of the user's clock. */
import type { CronSchedule } from '#shared/services/jobs.ts'
import { refuseSharedName } from '#shared/time-zone.ts'
import { text } from './define-tool.ts'

/** An agent that starts more often costs more than anybody meant. */
const SHORTEST_PERIOD_MS = 60_000
const LATE_MS = 30_000

const UNITS: Record<string, number> = { s: 1000, m: 60_000, h: 3_600_000, d: 86_400_000 }

/** "+10m", "+2 hrs", "+1day" */
const OFFSET = /^\+(\d+)\s*(s|sec|m|min|h|hr|d|day)s?$/i

const OFFSETS =
  'Use relative offset format: "+1m", "+10m", "+2h", "+1d", or a local date and time: "2026-12-31T09:00".'

export const scheduleSchema = {
  type: 'object',
  description:
    'Schedule config. MUST include "kind" plus the corresponding field: at (for kind=at), every (for kind=every), or expr (for kind=cron).',
  properties: {
    kind: text(
      '"at" (one-shot) | "every" (fixed interval) | "cron" (cron expression). For delayed one-shot tasks like "in 10 minutes", use "at".',
    ),
    at: text(
      'Required for kind=at. A relative offset: "+1m" (1 min), "+10m" (10 min), "+2h" (2 hours), "+30s" (30 sec), "+1d" (1 day). For a time of day, the user\'s local date and time: "2026-12-31T09:00".',
    ),
    every: {
      type: 'number',
      description:
        'Required for kind=every. Interval in ms, at least 60000. 60000=1min, 300000=5min, 3600000=1hr.',
    },
    expr: text(
      'Required for kind=cron. 5-field cron: "0 9 * * *" (daily 9am), "*/15 * * * *" (every 15min).',
    ),
    tz: text(
      'For kind=cron. IANA timezone, e.g. "Asia/Shanghai". Default: the time zone of the user\'s machine.',
    ),
  },
  required: ['kind'],
}

export const ownTimeZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

/** The limit for jobs that are made in a bot's chat, as agents there are told it. The host enforces it as well. */
export const ONCE_AN_HOUR =
  'What is planned in this chat repeats once an hour at most: "every" is 3600000 or more, and "expr" begins with a single minute, such as "0 * * * *".'

/** Reads a schedule. An error says what to give instead; the host checks the rest. */
export function readWishedSchedule(input: unknown, isForChat = false): CronSchedule {
  const schedule = { ...(input as CronSchedule) }
  if (!schedule.kind) throw new Error('schedule.kind is required')
  if (isForChat && comesWithin('hour', schedule))
    throw new Error(`${ONCE_AN_HOUR} Tell whoever wanted it more often.`)
  if (schedule.kind === 'every' && !(Number(schedule.every) >= SHORTEST_PERIOD_MS))
    throw new Error(`schedule.every is in milliseconds and must be >= ${SHORTEST_PERIOD_MS} (1 minute)`)
  // A cron expression with six fields begins with the seconds.
  if (schedule.kind === 'cron' && /^\s*(\S+\s+){5}\S+\s*$/.test(schedule.expr ?? '')) {
    if (!/^\s*\d+\s/.test(schedule.expr ?? '')) throw new Error('A job may run once a minute at most')
  }
  if (schedule.kind === 'at' && typeof schedule.at === 'string') {
    schedule.at = readTime(schedule.at.trim(), schedule.tz)
  }
  return schedule
}

/**
 * The periods, with the cron expressions that come only once in each: those with a single minute for an hour, and with a
 * single hour as well for a day.
 */
const PERIODS = {
  hour: { ms: 3_600_000, once: /^\s*(\d+\s+)?\d+(\s+\S+){4}\s*$/ },
  day: { ms: 86_400_000, once: /^\s*(\d+\s+)?\d+\s+\d+(\s+\S+){3}\s*$/ },
}

/** Whether a job comes more than once in the period. */
export function comesWithin(period: keyof typeof PERIODS, { kind, every, expr = '' }: CronSchedule): boolean {
  const { ms, once } = PERIODS[period]
  return kind === 'every' ? Number(every) < ms : kind === 'cron' && !once.test(expr)
}

function readTime(at: string, timeZone?: string): number {
  const [, count, unit = ''] = OFFSET.exec(at) ?? []
  if (count) return Date.now() + Number(count) * (UNITS[unit.charAt(0).toLowerCase()] ?? 0)
  // A date alone would be read as midnight in Greenwich.
  if (/^\d{4}-\d\d-\d\d$/.test(at)) throw new Error(`"${at}" has no time of day. Give one: "${at}T09:00".`)
  const ownZone = /[T ]\d+:[\d:.]+$/.test(at) ? timeZone : undefined
  refuseSharedName(ownZone ?? at)
  const time = ownZone ? timeIn(ownZone, at) : Date.parse(at)
  if (Number.isNaN(time)) throw new Error(`Invalid schedule.at value: "${at}". ${OFFSETS}`)
  if (time < Date.now() - LATE_MS)
    throw new Error(`The timestamp "${at}" is in the past. It is now ${new Date()}. ${OFFSETS}`)
  return time
}

/** The time at which a clock of the zone shows `at`. Around a change of clocks, the first guess is an hour off. */
function timeIn(timeZone: string, at: string): number {
  const shown = (time: number) => Date.parse(`${new Date(time).toLocaleString('sv', { timeZone })}Z`)
  const wanted = Date.parse(`${at}Z`)
  const guess = 2 * wanted - shown(wanted)
  return guess + wanted - shown(guess)
}

/** When a job is due. Also says why it never would be. */
import { createRequire } from 'node:module'
import { errorMessage } from '#shared/error-message.ts'
import type { CronSchedule } from '#shared/services/jobs.ts'
import { refuseSharedName } from '#shared/time-zone.ts'
import type { StoredJob } from '../db/jobs.ts'

/** A time that is this little in the past still means now. */
export const GRACE_MS = 30_000
const SHORTEST_PERIOD_MS = 1000
const HOUR_MS = 3_600_000

type StoredSchedule = Pick<StoredJob, 'kind' | 'at' | 'every' | 'expr' | 'tz'>
type PlannedJob = StoredSchedule & Pick<StoredJob, 'updatedAt' | 'lastFiredAt' | 'madeBy'>

interface Times {
  /** The first time behind `after`. */
  next(after: number): number | undefined
  /** The latest time up to `until`. */
  last(until: number): number | undefined
}

/**
 * Fails with the reason when the job could never be due. A job that people of a chat have planned comes once in each hour at
 * most, whatever its schedule says, since the bot's owner pays for it.
 */
export function timesOf(job: PlannedJob): Times {
  const times = readTimes(job)
  if (job.madeBy !== 'chat' || job.kind === 'at') return times
  const { lastFiredAt = 0 } = job
  return {
    // After a clock that was ahead, `lastFiredAt` lies in the future.
    next: (after) => times.next(Math.max(after, hourAfter(Math.min(lastFiredAt, after)) - 1)),
    last(until) {
      const last = times.last(until)
      return last !== undefined && last >= hourAfter(lastFiredAt) ? last : undefined
    },
  }
}

/** A day has only 23 hours when clocks are put forward. */
const SHORTEST_DAY_MS = 23 * HOUR_MS

/** Whether the job has no other time within a day of this one. */
export function isAloneInDay(job: PlannedJob, time: number): boolean {
  const { next } = timesOf(job)
  const following = next(time) ?? Infinity
  return next(time - SHORTEST_DAY_MS) === time && following - time >= SHORTEST_DAY_MS
}

const hourAfter = (time: number) => (Math.floor(time / HOUR_MS) + 1) * HOUR_MS

function readTimes(job: PlannedJob): Times {
  const { kind, at, every, updatedAt } = job
  switch (kind) {
    case 'at':
      if (at === undefined) throw new Error('It has no time.')
      return {
        // A job that has fired is not due again, unless it was given a new time since.
        next: (after) => (at > after && at > (job.lastFiredAt ?? 0) ? at : undefined),
        last: (until) => (at <= until ? at : undefined),
      }
    case 'every': {
      if (!isPeriod(every)) throw new Error('It has no period.')
      // Counted from the last change, and not from a start of the application: a day would never pass for those who quit
      // each evening.
      const periods = (time: number) => Math.floor((time - updatedAt) / every)
      return {
        next: (after) => updatedAt + (periods(after) + 1) * every,
        last: (until) => (periods(until) > 0 ? updatedAt + periods(until) * every : undefined),
      }
    }
    case 'cron': {
      const cron = readExpression(job)
      return {
        next: (after) => cron.nextRun(new Date(after))?.getTime(),
        last: (until) => cron.previousRuns(1, new Date(until))[0]?.getTime(),
      }
    }
    default:
      throw new Error(`Unknown schedule.kind: "${kind}"`)
  }
}

const isPeriod = (every: unknown): every is number =>
  typeof every === 'number' && Number.isFinite(every) && every >= SHORTEST_PERIOD_MS

let croner: typeof import('croner') | undefined

function readExpression({ expr = '', tz }: StoredSchedule) {
  // Loaded only here, since most people have no job with an expression; and within the call, so that nothing comes between
  // the steps of a change.
  croner ??= createRequire(import.meta.url)('croner') as typeof import('croner')
  return new croner.Cron(expr, {
    timezone: tz || 'UTC',
    mode: '5-or-6-parts',
    // When clocks change, "at 2 and at 14" comes as often as on other days.
    fixedTimeRule: 'no-wildcard',
  })
}

/** The columns of a schedule that somebody wishes. Fails with what is wrong about it. */
export function readSchedule(wish: CronSchedule, now: number): StoredSchedule & { tz?: string } {
  const { kind, every, expr, tz } = wish ?? {}
  const zone = tz ? { tz } : {}
  switch (kind) {
    case undefined:
      throw new Error('schedule.kind is required (at | every | cron)')
    case 'at': {
      const at = resolveTimestamp(wish.at)
      if (!at) throw new Error('schedule.at must be a valid timestamp (ms) or ISO 8601 string')
      if (at < now - GRACE_MS) {
        const time = new Date(at).toISOString()
        throw new Error(`schedule.at is in the past (${time}). Use a future timestamp.`)
      }
      return { kind, at, ...zone }
    }
    case 'every':
      if (!isPeriod(every)) throw new Error('schedule.every must be >= 1000 ms')
      return { kind, every, ...zone }
    case 'cron': {
      if (!expr) throw new Error('schedule.expr is required for kind=cron')
      const fields = String(expr).trim().split(/\s+/).length
      if (fields < 5 || fields > 6) throw new Error('schedule.expr must have 5 or 6 fields')
      refuseSharedName(tz ?? '')
      return { kind, expr: String(expr).trim(), ...zone }
    }
    default:
      throw new Error(`Unknown schedule.kind: "${kind}"`)
  }
}

/** Nothing, zero and a text that is no time give no time. */
function resolveTimestamp(at: unknown): number | undefined {
  const time = new Date(typeof at === 'number' ? at : Date.parse(String(at))).getTime()
  return time || undefined
}

/** Fails for a schedule that is well formed and never due, such as 31 February, and for a time zone that does not exist. */
export function checkSchedule(job: PlannedJob, now: number): void {
  const fail = (reason: string) => new Error(`Failed to schedule job (kind=${job.kind}): ${reason}`)
  if (job.tz && !isTimeZone(job.tz))
    throw fail(`"${job.tz}" is no time zone. Use an IANA name such as Asia/Shanghai.`)
  let next: number | undefined
  try {
    next = timesOf(job).next(now - GRACE_MS)
  } catch (error) {
    throw fail(errorMessage(error))
  }
  if (next === undefined) throw fail('It would never be due.')
}

function isTimeZone(name: string): boolean {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone: name }))
  } catch {
    return false
  }
}

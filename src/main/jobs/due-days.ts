import type { StoredJob } from '../db/jobs.ts'
import { timesOf } from './schedule.ts'

/**
 * The days on which the job is due. Each entry of `days` is the beginning of a day, except the last one, which is the end of
 * the day before it.
 */
export function dueDays(job: StoredJob, days: number[]): number[] {
  const due: number[] = []
  const times = readTimes(job)
  const end = days.at(-1) ?? 0
  // No day before the job was made counts.
  let time = times?.next(Math.max((days[0] ?? 0) - 1, job.createdAt))
  while (time !== undefined && time < end) {
    const index = days.findLastIndex((day) => day <= (time ?? 0))
    due.push(days[index] as number)
    // The search goes on with the next day: how often the job comes on one day does not matter.
    time = times?.next((days[index + 1] as number) - 1)
  }
  return due
}

/** Undefined for a job that can never be due. */
function readTimes(job: StoredJob) {
  try {
    return timesOf({ ...job, lastFiredAt: undefined })
  } catch {
    return undefined
  }
}

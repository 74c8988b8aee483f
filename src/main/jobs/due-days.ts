import type { StoredJob } from '../db/jobs.ts'
import { timesOf } from './schedule.ts'

/** Which of the days the job is due on. They are given by their beginnings, with one more for the end of the last. */
export function dueDays(job: StoredJob, days: number[]): number[] {
  const due: number[] = []
  const times = readTimes(job)
  const end = days.at(-1) ?? 0
  // Before it was made, it was due on no day.
  let time = times?.next(Math.max((days[0] ?? 0) - 1, job.createdAt))
  while (time !== undefined && time < end) {
    const index = days.findLastIndex((day) => day <= (time ?? 0))
    due.push(days[index] as number)
    // How often it comes on that day does not matter.
    time = times?.next((days[index + 1] as number) - 1)
  }
  return due
}

/** One that is never due has no days. */
function readTimes(job: StoredJob) {
  try {
    return timesOf({ ...job, lastFiredAt: undefined })
  } catch {
    return undefined
  }
}

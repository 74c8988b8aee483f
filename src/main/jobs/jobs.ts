/*
 * Serves the requests of the 'CronScheduler' service, with one scheduler shared by the handlers
 * and the job store behind them. A request that adds or changes a job is checked first, then
 * written inside `storeChange`, and only then is `scheduler.plan` called, whose result is answered
 * as `nextAt` by the handlers that report one. Requests about runs go to the scheduler, the store
 * or both. Most handlers are wrapped in `answering` together with `tell`, which turns an error
 * into its text.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { nanoid } from 'nanoid'
import { errorMessage } from '#shared/error-message.ts'
import type { CronJob, CronJobPatch } from '#shared/services/jobs.ts'
import { answering } from '../answering.ts'
import { storeChange } from '../db/changes.ts'
import { survivingDamage } from '../db/database.ts'
import * as store from '../db/jobs.ts'
import type { Host } from '../host.ts'
import { dueDays } from './due-days.ts'
import { checkSchedule, readSchedule } from './schedule.ts'
import { createScheduler } from './scheduler.ts'

const DEFAULT_RUNS = 50

export async function registerJobHandlers({ channel, whenStopping }: Host): Promise<void> {
  const scheduler = createScheduler(channel)
  channel.onPageLeft(scheduler.pageLeft)
  whenStopping('jobs', scheduler.stop)
  // Awaited before `serve`, so no request reaches these handlers while the jobs are still loading.
  // A failed load is only logged, and the handlers are registered all the same.
  await scheduler
    .load()
    .catch((error) => console.error('[CronScheduler] Failed to load persisted jobs:', error))

  channel.serve('CronScheduler', {
    addJob: answering(async ({ schedule: wish, ...given }) => {
      if (!given.name) throw new Error('name is required')
      if (!given.prompt) throw new Error('prompt is required')
      const now = Date.now()
      const schedule = readSchedule(wish, now)
      // The order of the spreads decides who wins. A `maxIterations` of null is dropped by
      // `withoutGaps` and leaves 15, while the fields below the spreads, such as `id` and
      // `fireCount`, cannot be set by the request. Without a `deleteAfterRun`, a job of kind 'at'
      // gets true and the others false; an explicit false stays false.
      const job: store.StoredJob = {
        tz: 'UTC',
        deliveryMode: 'desktop',
        maxIterations: 15,
        ...withoutGaps(given),
        ...schedule,
        id: `cron-${nanoid(8)}`,
        deleteAfterRun: Boolean(given.deleteAfterRun ?? schedule.kind === 'at'),
        enabled: true,
        fireCount: 0,
        createdAt: now,
        updatedAt: now,
      }
      // Needs the assembled job, since the time zone and `updatedAt` count too. It throws before
      // the insert, so a schedule that is never due leaves no row.
      checkSchedule(job, now)
      await storeChange(() => store.insertJob(job))
      return {
        success: true as const,
        jobId: job.id,
        name: job.name,
        schedule: wish,
        nextAt: scheduler.plan(job.id),
      }
    }, tell),

    updateJob: answering(async ({ jobId, patch }) => {
      if (!jobId) throw new Error('jobId is required')
      if (!patch || !Object.keys(patch).length) throw new Error('patch is required')
      const job = findJob(jobId)
      // Throws on a bad schedule before anything is written, so the stored job stays as it was.
      const change = readPatch(patch, job)
      await storeChange(() => store.updateJob(jobId, change))
      if (patch.schedule || patch.deleteAfterRun !== undefined) scheduler.keep(jobId)
      return { success: true as const, jobId, nextAt: scheduler.plan(jobId) }
    }, tell),

    removeJob: answering(async ({ jobId }) => {
      // The job and its runs must be read before the delete, because the answer hands them back as
      // `deleted`, in the form that `restoreJob` takes.
      const job = scheduler.describe(findJob(jobId))
      const runs = store.listWholeRuns(jobId)
      await storeChange(() => store.deleteJob(jobId))
      scheduler.keep(jobId)
      scheduler.plan(jobId)
      return { success: true as const, jobId, deleted: { job, runs } }
    }, tell),

    restoreJob: answering(async ({ job: { schedule, ...job }, runs }) => {
      // The request nests the schedule, but a row holds its columns flat, hence the two spreads.
      // The job goes in ahead of its runs.
      await storeChange(() => {
        store.insertJob({ ...job, ...schedule })
        for (const run of runs) store.putRun(run)
      })
      scheduler.plan(job.id)
      return { success: true as const }
    }, tell),

    setJobEnabled: answering(async ({ jobId, enabled }) => {
      // Called only for its errors: an empty or unknown id fails here, before the write.
      findJob(jobId)
      const change = { enabled: Boolean(enabled), updatedAt: Date.now() }
      await storeChange(() => store.updateJob(jobId, change))
      return { success: true as const, jobId, enabled, nextAt: scheduler.plan(jobId) }
    }, tell),

    runJobNow: answering(async ({ jobId }) => {
      if (scheduler.runNow(findJob(jobId))) return { success: true as const, jobId }
      const error = `Job "${jobId}" is already running or concurrency limit reached`
      throw Object.assign(new Error(error), { code: 'BUSY' })
    }, errorMessage),

    listJobs: answering(
      async (request): Promise<CronJob[]> =>
        survivingDamage(() => store.listJobs(request?.sessionId)).map(scheduler.describe),
      tell,
    ),

    listRuns: answering(async (request) => {
      const { jobId, sessionId, limit = DEFAULT_RUNS, __create, runId } = request ?? {}
      // With `__create` and both ids this request writes instead of reading: it stores the started
      // run and answers an empty list.
      if (__create && jobId && runId) {
        const run = scheduler.noteStart(jobId, runId)
        await storeChange(() => store.putRun(run))
        return []
      }
      // A limit of -5 becomes 0, and one above `MOST_RUNS` becomes `MOST_RUNS`.
      const most = Math.min(Math.max(limit, 0), store.MOST_RUNS)
      return survivingDamage(() => store.listRuns(most, jobId, sessionId))
    }, tell),

    keepOutput: answering(async ({ runId, output }) => {
      await storeChange(() => store.keepOutput(runId, output))
      return { success: true as const }
    }, tell),

    // Served without `answering`, so an error from the scheduler rejects the promise and does not
    // pass through `tell`.
    async markFinished({ jobId, runId, ...end }) {
      if (!jobId) return { success: true }
      const { startedAt = Date.now(), status = 'success', toolCallCount = 0 } = end
      // The defaulted values follow `...end`, or an undefined `status` in it would replace
      // 'success'. Without a `runId` there is no run to record, and `finish` gets the job's id
      // alone.
      const run = runId ? { ...end, id: runId, jobId, startedAt, status, toolCallCount } : undefined
      await scheduler.finish(jobId, run)
      console.log(`[CronHandlers] Marked job ${jobId} as finished`)
      return { success: true }
    },

    takeOver: async ({ running }) => ({ results: await scheduler.takeOver(running) }),

    noteResult: answering(async (noted) => {
      await scheduler.noteResult(noted)
      return { success: true as const }
    }, tell),

    readOutput: answering(async ({ runId }) => {
      const output = survivingDamage(() => store.findOutput(runId))
      if (output === undefined) throw new Error(`Run "${runId}" not found`)
      return output
    }, tell),

    listDueDays: answering(async ({ days }, signal: AbortSignal) => {
      const due: Record<string, number[]> = {}
      // The list is read once, so a job changed during the loop is still counted from its earlier
      // row. Disabled jobs have no entry in `due`. An abort makes `nextTurn` reject, which ends
      // the request without a partial answer.
      for (const job of store.listJobs().filter(({ enabled }) => enabled)) {
        // Hundreds of jobs take a while, in which other requests want to be answered.
        await nextTurn(undefined, { signal })
        due[job.id] = dueDays(job, days)
      }
      return { due }
    }, tell),
  })
}

function findJob(jobId: string): store.StoredJob {
  if (!jobId) throw new Error('jobId is required')
  const job = survivingDamage(() => store.findJob(jobId))
  if (!job) throw new Error(`Job "${jobId}" not found`)
  return job
}

/** A patch cannot change to whom the job belongs. */
function readPatch(patch: CronJobPatch, job: store.StoredJob): store.JobChange {
  const now = Date.now()
  // Only these fields and the two flags below are copied. Other keys, such as an `id`, are dropped
  // without an error.
  const { name, prompt, agentId, model, workingFolder, deliveryMode, deliveryTarget, maxIterations } = patch
  // Models give words and numbers for flags, too.
  const toFlag = (value: unknown) => (value == null ? undefined : Boolean(value))
  // `updatedAt` moves even for a mere rename, and an 'every' schedule counts from it: an hourly
  // job patched at 10:20 is next due at 11:20.
  const change: store.JobChange = {
    ...{ name, prompt, agentId, model, workingFolder, deliveryMode, deliveryTarget, maxIterations },
    ...{ enabled: toFlag(patch.enabled), deleteAfterRun: toFlag(patch.deleteAfterRun) },
    updatedAt: now,
  }
  if (!patch.schedule) return change
  const schedule = readSchedule(patch.schedule, now)
  // Laid over the old job, so that a new expression without a `tz` is checked in the zone the job
  // already has.
  checkSchedule({ ...job, ...schedule, updatedAt: now }, now)
  // A one-time job may have been switched off after its run. A new time switches it on again.
  const isOver = job.kind === 'at' && (job.at ?? 0) <= now
  // An explicit `enabled` wins. Otherwise a one-time job of 9:00, patched at 10:00 to 11:00, gets
  // true, and a job that is not over gets undefined.
  const enabled = change.enabled ?? (isOver ? true : undefined)
  // The nulls clear what the former kind left behind, and `schedule` must come after them: from
  // 'cron' to 'every' with 60000, `expr` ends as null and `every` as 60000.
  return { ...change, enabled, at: null, every: null, expr: null, ...schedule }
}

/** What is given as null or undefined is not given. */
function withoutGaps<Fields extends object>(fields: Fields): Fields {
  // Only null and undefined go; false, 0 and empty text count as given.
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value != null)) as Fields
}

function tell(error: unknown): string {
  const isDatabase = (error as NodeJS.ErrnoException).code === 'ERR_SQLITE_ERROR'
  return isDatabase ? `DB error: ${errorMessage(error)}` : errorMessage(error)
}

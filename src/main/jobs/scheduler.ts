/**
 * Waits for the time of every job, and knows which of them run. The clock is looked at again and again, since timers stand
 * still while a machine sleeps and hold no longer than 24 days. Whatever was due meanwhile comes once on waking.
 */
import { nanoid } from 'nanoid'
import {
  type CronFiredEvent,
  type CronJob,
  type CronRun,
  CUT_OFF,
  MISSED,
  type NotedResult,
  type PendingResult,
} from '#shared/services/jobs.ts'
import type { Channel } from '../channel/channel.ts'
import { storeChange, tryToStore } from '../db/changes.ts'
import { survivingDamage } from '../db/database.ts'
import type { StoredJob } from '../db/jobs.ts'
import * as store from '../db/jobs.ts'
import { GRACE_MS, isAloneInDay, timesOf } from './schedule.ts'

const LONGEST_WAIT_MS = 30_000
/** A timer that is this late shows that the machine has slept. The network needs a moment then. */
const SLEEP_MS = 60_000
const WAKING_MS = 15_000
/** Clocks are put right by seconds. After a larger step back, the times that were worked out before are wrong. */
const SET_BACK_MS = 600_000
/**
 * How many of the owner's jobs may run at once when they are started by hand. Those that fire at their time always run, and
 * those of chats take no place.
 */
const MOST_STARTED_BY_HAND = 2
/**
 * After so many results that its chat has not taken, a job is switched off. Somebody may have blocked the bot or left its
 * group, and the bot's owner would go on paying for it.
 */
const MOST_LOST = 3
/**
 * In one of so many runs, a chat's job that tells only news reports even without any. Otherwise nobody would notice what the
 * job costs, or that the chat is gone. For a job that runs each hour, that is once a day.
 */
const MOST_QUIET = 24
/**
 * How many one-time jobs stay once they are over, with their results. Users and agents read them all in the list of jobs.
 */
const MOST_OVER = 50

interface ActiveRun {
  fired: CronFiredEvent
  /** Set once the agent has begun. */
  startedAt?: number
  runId?: string
  /** True when the job is deleted or switched off after this run. */
  isLast: boolean
}

export function createScheduler({ emit }: Pick<Channel, 'emit'>) {
  const armed = new Map<string, { job: StoredJob; dueAt: number }>()
  const active = new Map<string, ActiveRun>()
  /** The jobs whose latest time passed before the host was started, with that time. */
  const missed = new Map<string, number>()
  /** Whether a page carries out the jobs that fire. Those that fire before wait for it. */
  let isHeard = false
  let timer: NodeJS.Timeout | undefined
  let lookedAt = 0

  const look = () => {
    clearTimeout(timer)
    const now = Date.now()
    if (now < lookedAt - SET_BACK_MS) for (const { job } of [...armed.values()]) arm(job)
    lookedAt = now
    for (const { job, dueAt } of [...armed.values()]) {
      if (dueAt > now) continue
      try {
        survivingDamage(() => fire(store.findJob(job.id) ?? job, now))
      } catch (error) {
        // A broken job must not keep the others from their time.
        armed.delete(job.id)
        console.error(`[CronScheduler] Job fire error: ${job.id}`, error)
      }
    }
    if (!armed.size) return
    const next = Math.min(...[...armed.values()].map(({ dueAt }) => dueAt))
    const wait = Math.min(Math.max(next - Date.now(), 0), LONGEST_WAIT_MS)
    timer = setTimeout(lookAfterSleep, wait, Date.now() + wait)
  }

  const lookAfterSleep = (expected: number) => {
    if (Date.now() < expected + SLEEP_MS) look()
    else timer = setTimeout(look, WAKING_MS)
  }

  /** Notes when the job is due next. Fails with the reason when nobody can tell that. */
  const arm = (job: StoredJob, after = Date.now()) => {
    armed.delete(job.id)
    const dueAt = timesOf(job).next(job.kind === 'at' ? after - GRACE_MS : after)
    if (dueAt !== undefined) armed.set(job.id, { job, dueAt })
    return dueAt
  }

  const fire = (job: StoredJob, now: number) => {
    const { id, kind, deleteAfterRun } = job
    const run = active.get(id)
    if (kind === 'at' || (deleteAfterRun && !run)) armed.delete(id)
    else arm({ ...job, lastFiredAt: now }, now)
    if (!run) return begin(job, deleteAfterRun)
    console.warn(`[CronScheduler] Job ${id} is already running, skipping fire`)
    // A run that was begun by hand may still be going on when the job's only time comes. It then counts as the run for that
    // time.
    if (kind === 'at') run.isLast = deleteAfterRun
  }

  const begin = (job: StoredJob, isLast: boolean, isByHand = false) => {
    const fired = toFired(job, isByHand)
    missed.delete(job.id)
    active.set(job.id, { fired, isLast })
    if (isHeard) emit('CronScheduler.jobFired', fired)
    // A full disk must not keep the job from running.
    void attempt(() => store.countFire(job.id, Date.now()), `The start of job ${job.id} could not be counted`)
  }

  const finish = async (jobId: string, run?: store.StoredRun) => {
    // A page that has not heard the answer reports the end of a run once more, which is not active any more then.
    const isLast = active.get(jobId)?.isLast ?? (run && store.findRun(run.id)?.isLast) ?? false
    // Nothing is stored for a job that was deleted meanwhile, since its runs are deleted too.
    const put = () => void (run && store.findJob(jobId) && store.putRun({ ...run, isLast }))
    await attempt(put, `A run of job ${jobId} could not be stored`)
    active.delete(jobId)
    if (!isLast) return
    const hasFailed = run?.status !== 'success'
    // A job that has failed stays with its error, to be tried again. For one with a result, `noteResult` decides later.
    if (!hasFailed && !run.result) return removeOver(jobId)
    const kept = { enabled: false, ...(hasFailed && { deleteAfterRun: false }) }
    await attempt(() => store.updateJob(jobId, kept), `Job ${jobId} could not be switched off`)
  }

  const removeOver = async (jobId: string) => {
    if (await attempt(() => store.deleteJob(jobId), `Failed to delete job ${jobId} after run`)) {
      emit('CronScheduler.jobRemoved', { jobId, reason: 'delete_after_run' })
    }
  }

  const noteMissed = (job: StoredJob, dueAt: number) => {
    const { id: jobId, kind, madeBy, deliveryMode, deleteAfterRun } = job
    missed.set(jobId, dueAt)
    // This missed time was reported after an earlier start of the application.
    if (store.listRuns(1, jobId)[0]?.startedAt === dueAt) return
    // On a machine that is off each night, an hourly job is missed each time, so only jobs that come once a day or less
    // often are told of. People of a chat wait only for one-time jobs, unless they want to hear of news alone.
    const comesOnce = kind === 'at' || deleteAfterRun
    const isNews =
      madeBy === 'chat' ? comesOnce && deliveryMode !== 'none' : comesOnce || isAloneInDay(job, dueAt)
    const run = { ...missedRun(jobId, dueAt), ...(isNews && { result: 'unread' as const }) }
    const put = () => {
      store.forgetMissed(jobId)
      store.putRun(run)
    }
    void attempt(put, `That job ${jobId} was missed could not be stored`)
  }

  const describe = (job: StoredJob): CronJob => {
    const { kind, at, every, expr, tz, ...fields } = job
    const schedule = Object.entries({ kind, at, every, expr, tz }).filter(([, value]) => value !== undefined)
    const { id } = job
    return {
      ...fields,
      schedule: Object.fromEntries(schedule) as unknown as CronJob['schedule'],
      scheduled: armed.has(id),
      nextAt: armed.get(id)?.dueAt,
      executing: active.has(id),
      lastStatus: survivingDamage(() => store.findLastStatus(id)),
      ...(missed.has(id) && { missedAt: missed.get(id) }),
    }
  }

  return {
    describe,

    /** Plans all jobs. Times that passed while the application was closed are not made up for, but noted as missed. */
    async load(): Promise<void> {
      const now = Date.now()
      const isOver = ({ kind, deleteAfterRun, at = 0 }: StoredJob) =>
        kind === 'at' && deleteAfterRun && at < now
      const jobs = store.listJobs().filter(({ enabled }) => enabled)
      const stored = storeChange(() => {
        store.endCutOffRuns()
        for (const job of jobs.filter(isOver)) {
          store.putRun({ ...findOnlyRun(job), result: 'unread', isLast: true })
          store.updateJob(job.id, { enabled: false })
        }
      })
      for (const job of jobs.filter((job) => !isOver(job))) {
        try {
          arm(job, now)
          const last = timesOf(job).last(now)
          const isPending = armed.get(job.id)?.dueAt === last
          if (last && !isPending && last > Math.max(job.updatedAt, job.lastFiredAt ?? 0))
            noteMissed(job, last)
        } catch (error) {
          console.warn(`[CronScheduler] Failed to schedule job ${job.id} (${job.kind}):`, error)
        }
      }
      look()
      await stored
    },

    /** Called after every change of a job. Answers when it is due next. */
    plan(jobId: string): number | undefined {
      armed.delete(jobId)
      missed.delete(jobId)
      const job = store.findJob(jobId)
      // The job's only run is under way, so it is not due again.
      if (!job?.enabled || active.get(jobId)?.isLast) return undefined
      const dueAt = arm(job)
      look()
      return dueAt
    },

    /**
     * Called when a job is deleted, or given a new time or another `deleteAfterRun`. A run that is under way then no longer
     * counts as the job's only one, after which the job would be deleted.
     */
    keep(jobId: string): void {
      const run = active.get(jobId)
      if (run) run.isLast = false
    },

    /** Begins a run by hand. Answers false when the job runs already, or when too many others do. */
    runNow(job: StoredJob): boolean {
      if (active.has(job.id)) return false
      const running = [...active.values()].filter(({ fired }) => fired.madeBy === 'owner')
      if (running.length >= MOST_STARTED_BY_HAND) {
        console.warn(
          `[CronScheduler] Concurrency limit reached (${MOST_STARTED_BY_HAND}), skipping job ${job.id}`,
        )
        return false
      }
      begin(job, false, true)
      return true
    },

    noteStart(jobId: string, runId: string): CronRun {
      const run = { id: runId, jobId, startedAt: Date.now(), status: 'running' as const, toolCallCount: 0 }
      const begun = active.get(jobId)
      if (begun) Object.assign(begun, { runId, startedAt: run.startedAt })
      return run
    },

    finish,

    async takeOver(running: string[]): Promise<PendingResult[]> {
      isHeard = true
      for (const [jobId, { fired, runId, startedAt = 0, isLast }] of [...active]) {
        if (running.includes(jobId)) continue
        if (runId === undefined) emit('CronScheduler.jobFired', fired)
        else {
          const end = { status: 'aborted' as const, finishedAt: Date.now(), error: CUT_OFF }
          // Nobody would notice otherwise that the only run of a job was cut off.
          const result = isLast ? { result: 'unread' as const } : {}
          const begun = store.findRun(runId) ?? { id: runId, jobId, startedAt, toolCallCount: 0 }
          await finish(jobId, { ...begun, ...end, ...result })
        }
      }
      return store.listResults().flatMap(({ output, notice, result, steps: _steps, ...run }) => {
        const job = store.findJob(run.jobId)
        if (!job || !result) return []
        return [{ job: toFired(job), run, output: output ?? run.outputSummary ?? '', notice, result }]
      })
    },

    async noteResult(noted: NotedResult): Promise<void> {
      await storeChange(() => store.noteResult(noted))
      const { jobId, what } = noted
      // The job stays after its notice was closed, since its run holds the user's only copy of the result.
      if (what === 'closed') {
        for (const id of store.listOverJobs().slice(MOST_OVER)) await removeOver(id)
        return
      }
      const job = store.findJob(jobId)
      const [latest] = store.listRuns(1, jobId)
      // A job that was switched on again, or given a new time, is not deleted.
      const isOver = latest?.isLast && job?.deleteAfterRun && !job.enabled
      if (isOver && !store.hasResults(jobId)) await removeOver(jobId)
      if (what !== 'lost' || !store.hasLost(jobId, MOST_LOST)) return
      armed.delete(jobId)
      await storeChange(() => store.updateJob(jobId, { enabled: false }))
    },

    pageLeft() {
      isHeard = false
    },

    stop() {
      clearTimeout(timer)
      armed.clear()
      active.clear()
    },
  }
}

/** The only run of a one-time job whose time passed before the application was started: it was cut off, or never began. */
function findOnlyRun({ id: jobId, at = 0, lastFiredAt = 0 }: StoredJob): store.StoredRun {
  const [latest] = store.listRuns(1, jobId)
  if (latest && lastFiredAt >= at && latest.error === CUT_OFF) return store.findRun(latest.id) ?? latest
  return { ...missedRun(jobId, at), error: lastFiredAt >= at ? CUT_OFF : MISSED }
}

function missedRun(jobId: string, dueAt: number): store.StoredRun {
  const id = `run-${nanoid(8)}`
  return { id, jobId, startedAt: dueAt, status: 'aborted', toolCallCount: 0, error: MISSED }
}

const attempt = (change: () => void, failure: string) => tryToStore(change, `[CronScheduler] ${failure}`)

function toFired(job: StoredJob, isByHand = false): CronFiredEvent {
  const { id: jobId, name, prompt, agentId, model, workingFolder, sessionId } = job
  const { deliveryTarget, maxIterations, pluginId, pluginChatId, pluginSenderId, madeBy } = job
  // When the chat has not taken a result, the next one is sent even without news. That shows whether the chat still takes
  // any.
  const isTold = madeBy === 'chat' && ((job.fireCount + 1) % MOST_QUIET === 0 || store.hasLost(jobId, 1))
  const deliveryMode = isTold ? 'desktop' : job.deliveryMode
  const task = { name, prompt, agentId, model, workingFolder, deliveryMode, deliveryTarget, maxIterations }
  const isAwaited = isByHand || job.kind === 'at' || job.deleteAfterRun
  const maker = { sessionId, pluginId, pluginChatId, pluginSenderId, madeBy }
  return { jobId, isAwaited, ...task, ...maker } as CronFiredEvent
}

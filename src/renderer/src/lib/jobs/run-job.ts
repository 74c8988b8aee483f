/** Which jobs run in this window, from the moment in which they fire until their end is stored. */
import { nanoid } from 'nanoid'
import { errorMessage } from '#shared/error-message.ts'
import type { CronFiredEvent, CronRun, CronScheduler } from '#shared/services/jobs.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { useCronStore } from '../../stores/job-store.ts'
import { noteAnswered, tellUnanswered } from '../bots/tell-owner.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import { deliverResult, inHand, planResult } from './deliver-result.ts'
import { addLogLine } from './follow-run.ts'
import { isResting } from './maker.ts'
import { workOnJob } from './work-on-job.ts'

/** The end of the text is kept, where the conclusion stands. */
const LONGEST_SUMMARY = 2000

const activeRuns = new Map<string, { job: CronFiredEvent; stop: AbortController; ended: Promise<void> }>()

export const listRunningJobs = () => [...activeRuns.keys()]

export function runCronAgent(job: CronFiredEvent): void {
  const { jobId } = job
  if (activeRuns.has(jobId)) {
    console.warn(`[CronAgent] Job ${jobId} is already running, skipping duplicate trigger`)
    return
  }
  const stop = new AbortController()
  const { setExecutionStarted, clearExecutionState, loadJobs } = useCronStore.getState()
  setExecutionStarted(jobId)
  const ended = carryOut(job, stop.signal).finally(() => {
    activeRuns.delete(jobId)
    clearExecutionState(jobId)
    // The list of jobs has changed: this job has run once more, or is gone after its only run.
    void loadJobs()
  })
  activeRuns.set(jobId, { job, stop, ended })
}

/** Answers once the run is over and stored. */
export async function abortCronAgent(jobId: string): Promise<void> {
  const run = activeRuns.get(jobId)
  run?.stop.abort()
  await run?.ended
}

/** Stops the jobs that people of the bot's chats have made. Those of its owner go on. */
export async function abortJobsOfChats(botId: string): Promise<void> {
  const runs = [...activeRuns.values()].filter(({ job }) => job.pluginId === botId && job.madeBy === 'chat')
  await Promise.all(runs.map(({ job }) => abortCronAgent(job.jobId)))
}

async function carryOut(job: CronFiredEvent, signal: AbortSignal): Promise<void> {
  const { jobId } = job
  if (await isResting(job).catch(() => false)) return reportEnd({ jobId })
  const id = `run-${nanoid(8)}`
  const startedAt = Date.now()
  const delivery: NonNullable<ToolContext['sharedState']> = { deliveryUsed: false, toldChats: [] }
  const { output, reason, cutOff, ...outcome } = await workOnJob(job, id, signal, delivery).catch((error) => {
    const nothing = { toolCallCount: 0, output: '', reason: errorMessage(error), cutOff: undefined }
    if (signal.aborted) return { ...nothing, status: 'aborted' as const }
    // The work could not begin: there is no model, key or right for it.
    addLogLine(jobId, 'error', errorMessage(error))
    return { ...nothing, status: 'error' as const, error: errorMessage(error) }
  })
  const outputSummary = (output.trim() || delivery.delivered)?.slice(-LONGEST_SUMMARY)
  const run = {
    id,
    jobId,
    startedAt,
    finishedAt: Date.now(),
    ...outcome,
    ...(outputSummary && { outputSummary }),
  }
  useCronStore.getState().recordRun(run)
  if (job.madeBy === 'chat') tellOwner(job, run, reason)
  const { deliveryUsed: isDelivered, notice } = delivery
  const result = { run, output: output.trim(), cutOff, isDelivered, notice }
  const whole = result.output.length > (outputSummary?.length ?? 0) ? { output: result.output } : {}
  const log = useCronStore.getState().agentLogs[jobId] ?? []
  const steps = log.map(({ jobId: _job, ...step }) => step)
  inHand.add(id)
  await reportEnd({ runId: id, ...run, ...whole, steps, notice, result: planResult(job, result) })
  // The delivery is not awaited: the run is over, and the job comes again however long the delivery takes.
  void deliverResult(job, result)
}

/** Tells the bot's owner why a job of a chat has failed. The chat reads no more than that it has. */
function tellOwner(
  { pluginId = '', sessionId }: CronFiredEvent,
  { status, startedAt }: CronRun,
  reason = texts.t('answerFailed', { ns: 'notices' }),
): void {
  if (status === 'success') noteAnswered(pluginId, startedAt)
  if (status === 'error') tellUnanswered(pluginId, reason, sessionId)
}

async function reportEnd(end: Parameters<CronScheduler['markFinished']>[0]): Promise<void> {
  const report = () => ipcClient.invoke('CronScheduler.markFinished', end)
  try {
    // A request that was under way when the connection broke fails; the next one waits for the new connection.
    await report().catch(report)
  } catch (error) {
    console.error('[CronAgent] The host has not heard of the end of a run:', error)
  }
}

/** A start step: this window carries out the jobs whose time has come. */
import type { CronJob } from '#shared/services/jobs.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { useCronStore } from '../../stores/job-store.ts'
import { useNotifyStore } from '../../stores/notify-store.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { untilLoaded } from '../../stores/when-loaded.ts'
import { toolRegistry } from '../agent/tool-registry.ts'
import { noticeOf } from './notice.ts'
import { listRunningJobs, runCronAgent } from './run-job.ts'

export function carryOutJobs(): () => void {
  const stops = [
    ipcClient.on('CronScheduler.jobFired', (job) => {
      useCronStore.getState().updateJob(job.jobId, { lastFiredAt: Date.now(), missedAt: undefined })
      runCronAgent(job)
    }),
    ipcClient.on('CronScheduler.jobRemoved', ({ jobId }) => useCronStore.getState().removeJob(jobId)),
    // Also after the connection was lost: the host waits until it hears what still runs here.
    ipcClient.onStatus((status) => {
      if (status === 'open') void takeOver()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

async function takeOver(): Promise<void> {
  // The first screen comes before them. Tests have no browser to ask.
  await new Promise<void>((resolve) => (globalThis.requestIdleCallback ?? queueMicrotask)(() => resolve()))
  // A job that is due right at the start would find neither keys nor tools.
  await untilLoaded(useProviderStore)
  await toolRegistry.whenComplete()
  try {
    const { lost } = await ipcClient.invoke('CronScheduler.takeOver', { running: listRunningJobs() })
    lost.forEach(tellLost)
    await useCronStore.getState().loadJobs()
  } catch (error) {
    console.error('[CronAgent] No job can run before the window is connected again:', error)
  }
}

/** A one-time job whose time has passed is not made up for. Whoever still needs it has to know what it was. */
function tellLost({ id, name, prompt, schedule, lastFiredAt }: CronJob): void {
  const time = new Date(schedule.at ?? 0).toLocaleString(texts.language)
  const reason = lastFiredAt ? 'lost.cutOff' : 'lost.missed'
  const body = `${texts.t(reason, { ns: 'jobs', time })}\n\n${prompt}`
  useNotifyStore.getState().push(name, body, { ...noticeOf(id), type: 'warning' })
}

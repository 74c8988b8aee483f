/** A start step: this window carries out the jobs whose time has come. */
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { useCronStore } from '../../stores/job-store.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { untilLoaded } from '../../stores/when-loaded.ts'
import { toolRegistry } from '../agent/tool-registry.ts'
import { deliverAgain } from './deliver-result.ts'
import { dismissMissed, followNotices } from './notice.ts'
import { listRunningJobs, runCronAgent } from './run-job.ts'

export function carryOutJobs(): () => void {
  const stops = [
    followNotices(),
    ipcClient.on('CronScheduler.jobFired', (job) => {
      useCronStore.getState().countFire(job.jobId)
      dismissMissed(job.jobId)
      runCronAgent(job)
    }),
    ipcClient.on('CronScheduler.jobRemoved', ({ jobId }) => useCronStore.getState().removeJob(jobId)),
    // The jobs are taken over again after a lost connection: the host waits until it hears what still runs here.
    ipcClient.onStatus((status) => {
      if (status === 'open') void takeOver()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

async function takeOver(): Promise<void> {
  // Jobs wait until the first screen is drawn. Tests run without a browser, which alone has `requestIdleCallback`.
  await new Promise<void>((resolve) => (globalThis.requestIdleCallback ?? queueMicrotask)(() => resolve()))
  // A job that is due right at the start would find neither keys nor tools.
  await untilLoaded(useProviderStore)
  await toolRegistry.whenComplete()
  try {
    const { results } = await ipcClient.invoke('CronScheduler.takeOver', { running: listRunningJobs() })
    // Results for a chat may wait long for its network, and the jobs are loaded meanwhile.
    await Promise.all([...results.map(deliverAgain), useCronStore.getState().loadJobs()])
  } catch (error) {
    console.error('[CronAgent] No job can run before the window is connected again:', error)
  }
}

import { toast } from 'sonner'
import type { OrFailed } from '#shared/answers.ts'
import type { DeletedJob } from '#shared/services/jobs.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { findPlugin } from '../../stores/bot-store.ts'
import { useCronStore } from '../../stores/job-store.ts'
import { useNotifyStore } from '../../stores/notify-store.ts'
import { abortCronAgent } from './run-job.ts'

/** Stops the job's agent first, unless it is this agent that removes the job. */
export async function removeJob(jobId: string, byItself = false): Promise<OrFailed<{ deleted: DeletedJob }>> {
  if (!byItself) await abortCronAgent(jobId)
  const answer = await ipcClient.invoke('CronScheduler.removeJob', { jobId })
  if (answer.error === undefined) useCronStore.getState().removeJob(jobId)
  return answer
}

/**
 * Tells the user of a job that was deleted without asking. The notice stays, since nobody may be there to see it at once.
 */
export function tellRemoved(deleted: DeletedJob): void {
  const undo = { label: texts.t('action.undo'), onClick: () => void restoreJob(deleted), isOffer: true }
  const { name, pluginId } = deleted.job
  const shownName = deleted.job.madeBy === 'chat' ? findPlugin(pluginId)?.name : name
  useNotifyStore.getState().push(texts.t('deleted', { ns: 'jobs' }), shownName, {
    persistent: true,
    actions: [undo],
  })
}

export async function restoreJob(deleted: DeletedJob): Promise<void> {
  const { error } = await ipcClient.invoke('CronScheduler.restoreJob', deleted)
  if (error) toast.error(texts.t('notRestored', { ns: 'jobs' }), { description: error })
  const { loadJobs, loadRuns } = useCronStore.getState()
  await Promise.all([loadJobs(), loadRuns(deleted.job.id)])
}

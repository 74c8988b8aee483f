import type { OrFailed } from '#shared/answers.ts'
import type { DeletedJob } from '#shared/services/jobs.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { useCronStore } from '../../stores/job-store.ts'
import { abortCronAgent } from './run-job.ts'

/** No agent works on for a job that is gone, unless it is the one that removes it. */
export async function removeJob(jobId: string, byItself = false): Promise<OrFailed<{ deleted: DeletedJob }>> {
  if (!byItself) await abortCronAgent(jobId)
  const answer = await ipcClient.invoke('CronScheduler.removeJob', { jobId })
  if (answer.error === undefined) useCronStore.getState().removeJob(jobId)
  return answer
}

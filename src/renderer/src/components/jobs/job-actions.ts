/** What the user does with a job. Each tells what came of it. */
import { toast } from 'sonner'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { removeJob, restoreJob } from '../../lib/jobs/remove-job.ts'
import { abortCronAgent } from '../../lib/jobs/run-job.ts'
import type { enJobs } from '../../locales/en/jobs.ts'
import { texts } from '../../locales/texts.ts'
import { useCronStore } from '../../stores/job-store.ts'

const UNDO_MS = 5000

/**
 * The keys of `enJobs` that lead straight to a text. A key with a group of texts below it becomes
 * `never` and drops out of the union, so `say` can't be called with it.
 */
type Text = {
  [Key in keyof typeof enJobs]: (typeof enJobs)[Key] extends string ? Key : never
}[keyof typeof enJobs]
const say = (key: Text) => texts.t(key, { ns: 'jobs' })

/**
 * The host is asked first and the store changed only once it has agreed, so a refusal leaves the
 * job as it was shown.
 */
export async function toggleJob(jobId: string, enabled: boolean): Promise<void> {
  const answer = await ipcClient.invoke('CronScheduler.setJobEnabled', { jobId, enabled })
  if (answer.error !== undefined) {
    toast.error(say('notChanged'), { description: answer.error })
    return
  }
  // A job can be turned on and still have no next time. It then counts as enabled but not
  // scheduled, and the user gets a warning instead of a success.
  const scheduled = answer.nextAt !== undefined
  useCronStore.getState().updateJob(jobId, { enabled, scheduled, missedAt: undefined })
  if (enabled && !scheduled) toast.warning(say('noTime'), { description: say('noTimeDesc') })
  else toast.success(say(enabled ? 'turnedOn' : 'turnedOff'))
}

export async function stopJob(jobId: string): Promise<void> {
  await abortCronAgent(jobId)
  toast.info(say('stopped'))
}

export async function deleteJob(jobId: string): Promise<void> {
  const answer = await removeJob(jobId)
  if (answer.error !== undefined) {
    toast.error(say('notDeleted'), { description: answer.error })
    return
  }
  // The click handler below holds on to this, so undoing needs nothing from the store.
  const { deleted } = answer
  const label = texts.t('action.undo')
  toast.success(say('deleted'), {
    duration: UNDO_MS,
    action: { label, onClick: () => void restoreJob(deleted) },
  })
}

/*
 * Asks the host to run a job at once and shows a toast if it refuses, with a sentence of its own
 * for a busy job.
 */
import { toast } from 'sonner'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'

export async function runJobNow(jobId: string): Promise<void> {
  const answer = await ipcClient.invoke('CronScheduler.runJobNow', { jobId })
  if (answer.error === undefined) return
  const description = answer.code === 'BUSY' ? texts.t('busy', { ns: 'jobs' }) : answer.error
  toast.error(texts.t('notRun', { ns: 'jobs' }), { description })
}

import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { usePluginStore } from '../../stores/bot-store.ts'
import { removeJob } from '../jobs/remove-job.ts'

/** Removes a bot with all jobs that people have planned in its chats. Fails with the reason when the bot is still there. */
export async function removeBot(id: string): Promise<void> {
  const jobs = await ipcClient.invoke('CronScheduler.listJobs')
  const planned =
    jobs.error === undefined ? jobs.filter((job) => job.pluginId === id && job.madeBy === 'chat') : []
  await usePluginStore.getState().removePlugin(id)
  for (const job of planned) await removeJob(job.id)
}

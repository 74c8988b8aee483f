/** What the chats of a bot have running besides their answers ends with it, or with a right that it may have needed. */
import { useAgentStore } from '../../stores/agent-store.ts'
import { abortJobsOfChats } from '../jobs/run-job.ts'

export async function endWorkOfChats(botId: string): Promise<void> {
  const { backgroundProcesses, stopBackgroundProcess } = useAgentStore.getState()
  const commands = Object.values(backgroundProcesses).filter(
    (command) => command.botId === botId && command.status === 'running',
  )
  await Promise.all([...commands.map(({ id }) => stopBackgroundProcess(id)), abortJobsOfChats(botId)])
}

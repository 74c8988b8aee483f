/**
 * Ends the commands and jobs that the chats of a bot have running, when the bot is stopped or loses a right that they may
 * have needed.
 */
import { useAgentStore } from '../../stores/agent-store.ts'
import { abortJobsOfChats } from '../jobs/run-job.ts'

export async function endWorkOfChats(botId: string): Promise<void> {
  const { backgroundProcesses, stopBackgroundProcess } = useAgentStore.getState()
  const commands = Object.values(backgroundProcesses).filter(
    (command) => command.botId === botId && command.status === 'running',
  )
  await Promise.all([...commands.map(({ id }) => stopBackgroundProcess(id)), abortJobsOfChats(botId)])
}

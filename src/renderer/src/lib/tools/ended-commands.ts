/**
 * An agent that has left a command running is told how it ended: with its next command or message, whichever comes first.
 */
import { shortenText } from '../../base/cut-text.ts'
import type { BackgroundProcess } from '../../stores/agent/background-processes.ts'
import { useAgentStore } from '../../stores/agent-store.ts'

const told = new Set<string>()

/** The call that has started it has told its end as well. */
export const noteTold = (id: string) => void told.add(id)

/** Each is told once. In a bot's conversation, its chat and its owner know nothing of each other's. */
export function takeEndedCommands(sessionId: string | undefined, isForChat = false): string[] {
  const ended = Object.values(useAgentStore.getState().backgroundProcesses).filter(
    (process) =>
      process.sessionId === sessionId &&
      process.source === 'bash-tool' &&
      (process.botId !== undefined) === isForChat &&
      process.status !== 'running' &&
      !told.has(process.id),
  )
  for (const { id } of ended) noteTold(id)
  return ended.map(tellEnd)
}

function tellEnd({ command, status, isStoppedByUser, exitCode, log }: BackgroundProcess): string {
  const name = `"${shortenText(command, 100)}"`
  const stop = isStoppedByUser ? 'was stopped by the user' : 'was stopped'
  const end = status === 'stopped' ? stop : `has ended with exit code ${exitCode}`
  // A page that was loaded anew knows only that it runs.
  return `${name} ${end}${log ? `; what it printed is in ${log}` : ''}.`
}

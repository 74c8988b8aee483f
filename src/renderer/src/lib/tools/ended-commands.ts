/**
 * An agent that has left a command running is told how it ended: with its next command or message, whichever comes first.
 */
import { isReplaced } from '../../base/api/context.ts'
import { shortenText } from '../../base/cut-text.ts'
import type { BackgroundProcess } from '../../stores/agent/background-processes.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { useChatStore } from '../../stores/chat-store.ts'

/**
 * The commands whose end the agent was told, each with the id of the message that told it, or undefined if a tool's result
 * did.
 */
const told = new Map<string, string | undefined>()

/** Notes a command whose end already stands in the result of the call that started it. */
export const noteTold = (id: string) => void told.set(id, undefined)

/**
 * Tells how background commands have ended. Each end is told once, and again only when the message that told it is sent
 * anew, replaced or deleted. In a bot's conversation, chat and owner hear only of their own commands.
 */
export function takeEndedCommands(
  sessionId: string | undefined,
  isForChat = false,
  messageId?: string,
): string[] {
  const messages = useChatStore.getState().getSessionMessages(sessionId ?? '')
  const isKnown = (id: string) => {
    const teller = told.get(id)
    if (teller === undefined) return told.has(id)
    return teller !== messageId && messages.some((message) => message.id === teller && !isReplaced(message))
  }
  const ended = Object.values(useAgentStore.getState().backgroundProcesses).filter(
    (process) =>
      process.sessionId === sessionId &&
      process.source === 'bash-tool' &&
      (process.botId !== undefined) === isForChat &&
      process.status !== 'running' &&
      !isKnown(process.id),
  )
  for (const { id } of ended) told.set(id, messageId)
  return ended.map(tellEnd)
}

function tellEnd({ command, status, isStoppedByUser, exitCode, log }: BackgroundProcess): string {
  const name = `"${shortenText(command, 100)}"`
  const stop = isStoppedByUser ? 'was stopped by the user' : 'was stopped'
  const end = status === 'stopped' ? stop : `has ended with exit code ${exitCode}`
  // `log` may be missing: a page that was loaded anew knows only that the command runs.
  return `${name} ${end}${log ? `; what it printed is in ${log}` : ''}.`
}

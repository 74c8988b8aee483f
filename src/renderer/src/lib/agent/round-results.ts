import { useChatStore } from '../../stores/chat-store.ts'
import { toResultMessage } from './agent-loop.ts'
import type { ToolCallResult } from './types.ts'

/**
 * Keeps what the calls of a round have answered, in one message behind the answer. It is stored after each call: what that
 * has done stays done, and the next turn has to know it also after a stop or a crash.
 */
export function keepRoundResults(sessionId: string) {
  let results: ToolCallResult[] = []
  let messageId: string | undefined

  return {
    add(...added: ToolCallResult[]): void {
      if (!added.length) return
      results = [...results, ...added]
      const { addMessage, updateMessage } = useChatStore.getState()
      const message = toResultMessage(results)
      if (messageId) updateMessage(sessionId, messageId, { content: message.content })
      else addMessage(sessionId, message)
      messageId ??= message.id
    },
    beginRound(): void {
      results = []
      messageId = undefined
    },
  }
}

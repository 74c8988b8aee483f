import type { CallFailure } from '../../base/api/messages.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import type { ToolContext } from '../tools/tool-types.ts'

/**
 * A chat has no tools. A conversation that becomes one while its agents work takes them away from all of them. Jobs only bring
 * their results there.
 */
export function refuseInChat(
  name: string,
  { jobId, sessionId = '' }: Pick<ToolContext, 'jobId' | 'sessionId'>,
): CallFailure | undefined {
  if (jobId || findSession(useChatStore.getState(), sessionId)?.mode !== 'chat') return undefined
  const error = `${name} was not run: the user has switched this conversation to Chat, which has no tools. Tell in words how far you have come.`
  return { reason: 'isChat', error }
}

import type { CallFailure } from '../../base/api/messages.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import type { ToolContext } from '../tools/tool-types.ts'

/**
 * The mode "Chat" has no tools. When the user switches a conversation to it, all agents that still work there lose theirs.
 * Jobs keep them, since they only bring their results there.
 */
export function refuseInChat(
  name: string,
  { jobId, sessionId = '' }: Pick<ToolContext, 'jobId' | 'sessionId'>,
): CallFailure | undefined {
  if (jobId || findSession(useChatStore.getState(), sessionId)?.mode !== 'chat') return undefined
  const error = `${name} was not run: the user has switched this conversation to Chat, which has no tools. Tell in words how far you have come.`
  return { reason: 'isChat', error }
}

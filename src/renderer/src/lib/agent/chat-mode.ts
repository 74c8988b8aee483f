/** A chat has no tools. A conversation that becomes one while its agents work takes them away from all of them. */
import type { CallFailure } from '../../base/api/messages.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import type { RunStep } from './run-steps.ts'
import { answersChat } from './side.ts'

export const endToolsInChat: RunStep = {
  refuseCall: (name, run) =>
    // A bot's chat is answered with tools whatever its owner has chosen for himself.
    answersChat(run) ? undefined : refuseInChat(name, run.sessionId),
}

/** For a sub-agent or a teammate of the conversation's agent. */
export const refuseHelperInChat =
  ({ bot, sessionId }: Pick<ToolContext, 'bot' | 'sessionId'>) =>
  (name: string): CallFailure | undefined =>
    bot ? undefined : refuseInChat(name, sessionId)

function refuseInChat(name: string, sessionId = ''): CallFailure | undefined {
  if (findSession(useChatStore.getState(), sessionId)?.mode !== 'chat') return undefined
  const error = `${name} was not run: the user has switched this conversation to Chat, which has no tools. Tell in words how far you have come.`
  return { reason: 'isChat', error }
}

import { answersChat } from '../../stores/chat/session.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import type { RunStep } from './run-steps.ts'

/** A chat has no tools. A conversation that becomes one while its agent works takes them away from it. */
export const endToolsInChat: RunStep = {
  refuseCall(name, { session }) {
    // A bot's chat is answered with tools whatever its owner has chosen for himself.
    if (answersChat(session) || findSession(useChatStore.getState(), session.id)?.mode !== 'chat')
      return undefined
    return `${name} was not run: the user has switched this conversation to Chat, which has no tools. Tell in words how far you have come.`
  },
}

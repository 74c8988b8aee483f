import { keepChatMessages } from '#shared/chat-side.ts'
import type { PluginSessionTask } from '#shared/services/bots.ts'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import type { Session } from '../../stores/chat/session.ts'
import { isToolResults } from '../../stores/chat/transcript.ts'

/** For whom agents work: the people of a bot's chat, who may be anybody, or whoever sits at the desk, in front of the window. */
export type Side = 'chat' | 'desk'

/** The work of a run in a conversation, or of a job that was made there. */
export interface Work {
  /** The conversation, with the mode and the folder that hold for this work. */
  session: Session
  side: Side
  /** What is known of the last message from the chat. Undefined when a team reports there. */
  asked?: ChatQuestion | undefined
}

export interface ChatQuestion
  extends Partial<Pick<PluginSessionTask, 'chatType' | 'senderId' | 'senderName'>> {
  /** The answer shows in the chat while it is being written. */
  streams: boolean
  /** The message asks the agent to write the `AGENTS.md` of the bot's folder. */
  writesMemory: boolean
}

/** Whether the work is for the people of a bot's chat. All rights of strangers hang on this. */
export const answersChat = ({ side }: Pick<Work, 'side'>): boolean => side !== 'desk'

/** In a bot's conversation, only what its owner has written there himself is for the desk. Teams work there for the chat. */
export function findSide({ pluginId }: Session, question: UnifiedMessage | undefined): Side {
  const isOwners = question && (question.source === undefined || question.source === 'queued')
  return pluginId === undefined || isOwners ? 'desk' : 'chat'
}

/** What was said in the chat of a bot, and done for it. */
export const listInChat = (messages: UnifiedMessage[]) => keepChatMessages(messages, isToolResults)

/** All messages but those of the chat, which stay whatever the bot's owner does with his own. */
export function listAtDesk({ pluginId }: Session, messages: UnifiedMessage[]): UnifiedMessage[] {
  if (pluginId === undefined) return messages
  const said = new Set(listInChat(messages))
  return messages.filter((message) => !said.has(message))
}

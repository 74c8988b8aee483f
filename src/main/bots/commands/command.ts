/** What a command learns of the chat in which it is given, and what it answers. */
import type { PluginInstance, PluginState } from '#shared/services/bots.ts'
import type { SessionRow } from '#shared/stored-records.ts'
import type { Conversations } from '../conversations.ts'

export interface CommandContext {
  botId: string
  type: string
  /** As it stands in the user's list. */
  bot: PluginInstance | undefined
  status: PluginState['status']
  supportsStreaming: boolean
  session: SessionRow
  /** The bot's own, for all of its chats. */
  workingFolder: string
  conversations: Conversations
  /**
   * Ends the answers to this chat, but not what the bot's owner does in the conversation. Settles once the page has stored
   * what was written of them, or has not answered in time.
   */
  endAnswers(): Promise<void>
}

export interface CommandAnswer {
  reply: string
  /** The agent gets it in the place of the message. */
  request?: string
}

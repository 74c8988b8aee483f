/** Each chat of a bot has a conversation of its own, which is found by the chat's key. */
import { mkdir } from 'node:fs/promises'
import { nanoid } from 'nanoid'
import { keyOfChat } from '#shared/bot-chats.ts'
import { keepChatMessages } from '#shared/chat-side.ts'
import type { PluginInstance } from '#shared/services/bots.ts'
import type { MessageRow, SessionRow } from '#shared/stored-records.ts'
import type { openConversations } from '../db/host-changes.ts'
import { listMessages } from '../db/messages.ts'
import { findSessionByChat } from '../db/sessions.ts'
import { getChatFolder, getOwnerFolder } from './bot-list.ts'
import { parseBlocks } from './parse-blocks.ts'
import type { IncomingMessage } from './platform.ts'

export type Conversations = ReturnType<typeof openConversations>

/**
 * Finds the chat's conversation, or begins it. Messages of one chat must come here one after the other, or two conversations
 * would begin. Afterwards the chat's folder exists.
 */
export async function findConversation(
  conversations: Conversations,
  botId: string,
  bot: PluginInstance | undefined,
  message: IncomingMessage,
): Promise<SessionRow> {
  const { chatId, chatName, chatType, senderId, senderName } = message
  const externalChatId = keyOfChat(botId, chatId)
  await mkdir(getChatFolder(botId, chatId), { recursive: true })
  const now = Date.now()
  const name = chatName || (chatType === 'group' ? undefined : senderName)
  const chatPerson = (chatType === 'p2p' && senderId) || null
  const model = modelOf(bot)
  const known = findSessionByChat(externalChatId)
  if (known) {
    const isNamed = known.title !== chatId && !FEISHU_ID.test(known.title)
    const title = name && !isNamed ? name : known.title
    const patch = { updatedAt: now, title, chatPerson, ...(bot?.providerId && model) }
    await conversations.updateSession({ id: known.id, patch }).catch((error) => {
      // A full disk must not keep a bot from answering.
      console.error('[AutoReply] What is new of a chat could not be stored:', error)
    })
  } else {
    const workingFolder = getOwnerFolder(botId, chatId)
    await mkdir(workingFolder, { recursive: true })
    await conversations.createSession({
      id: nanoid(),
      title: name || chatId,
      mode: 'tavrin',
      createdAt: now,
      updatedAt: now,
      workingFolder,
      pluginId: botId,
      externalChatId,
      chatPerson,
      ...model,
    })
  }
  const found = findSessionByChat(externalChatId)
  if (!found) throw new Error(`The conversation of ${externalChatId} is gone.`)
  return found
}

/** Stands in the title until the name of the chat or the person is known. */
const FEISHU_ID = /^o[cun]_\w+$/

/** A model belongs to its provider: without a provider, the user's current choice answers. */
export const modelOf = (bot: PluginInstance | undefined) => ({
  providerId: bot?.providerId || null,
  modelId: (bot?.providerId && bot.model) || null,
})

/** The messages that belong to the people of the chat. The others belong to the bot's owner. */
export const listChatMessages = (sessionId: string): MessageRow[] =>
  keepChatMessages(listMessages(sessionId), holdsResults)

interface Page {
  sessionId: string
  limit?: number
  offset?: number
  chatOnly?: boolean
}

/**
 * The latest messages, with nothing but their words. Results of tools would repeat each earlier list of this kind, and with
 * a few pictures no model could read the list any more.
 */
export function listLatestMessages({ sessionId, limit = 50, offset = 0, chatOnly }: Page) {
  // Summaries of the chat are for models, and repeat its messages.
  const rows = chatOnly
    ? listChatMessages(sessionId).filter(({ source }) => source !== 'chat_summary')
    : listMessages(sessionId)
  const said: Pick<MessageRow, 'id' | 'role' | 'content' | 'created_at' | 'source'>[] = []
  for (const { id, role, content, created_at, source } of rows.toReversed()) {
    if (said.length >= offset + limit) break
    const words = keepWords(content)
    if (words) said.push({ id, role, content: words, created_at, source })
  }
  return said.slice(offset).reverse()
}

/** The text blocks of a message, in the form in which it is stored; undefined when it has none. */
function keepWords(content: string): string | undefined {
  if (!content.startsWith('[')) return content
  const words = parseBlocks(content).filter(({ type, text }) => type === 'text' && String(text).trim())
  return words.length ? JSON.stringify(words) : undefined
}

const holdsResults = ({ content }: MessageRow) => /^\[\{"type":"tool_result"/.test(content)

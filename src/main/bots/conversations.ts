/** Each chat of a bot has a conversation of its own, which is found by the chat's key. */
import { mkdir } from 'node:fs/promises'
import { nanoid } from 'nanoid'
import { keepChatMessages } from '#shared/chat-side.ts'
import type { PluginInstance } from '#shared/services/bots.ts'
import type { MessageRow, SessionRow } from '#shared/stored-records.ts'
import type { openConversations } from '../db/host-changes.ts'
import { listMessages } from '../db/messages.ts'
import { findSessionByChat } from '../db/sessions.ts'
import { getBotFolder } from './bot-list.ts'
import type { IncomingMessage } from './platform.ts'

export type Conversations = ReturnType<typeof openConversations>

export const keyOfChat = (botId: string, chatId: string) => `plugin:${botId}:chat:${chatId}`

/** Messages of one chat come here one after the other, or two would begin. The working folder is there then. */
export async function findConversation(
  conversations: Conversations,
  botId: string,
  bot: PluginInstance | undefined,
  message: IncomingMessage,
): Promise<SessionRow> {
  const { chatId, chatName, senderName } = message
  const externalChatId = keyOfChat(botId, chatId)
  const workingFolder = getBotFolder(botId)
  await mkdir(workingFolder, { recursive: true })
  const now = Date.now()
  const name = chatName || senderName
  const model = modelOf(bot)
  const known = findSessionByChat(externalChatId)
  if (known) {
    // Feishu's own id of the chat, from before its name was known.
    const title = name && known.title.startsWith('oc_') ? name : known.title
    const patch = { updatedAt: now, title, ...(bot?.providerId && model) }
    await conversations.updateSession({ id: known.id, patch })
  } else {
    await conversations.createSession({
      id: nanoid(),
      title: name || chatId,
      mode: 'tavrin',
      createdAt: now,
      updatedAt: now,
      workingFolder,
      pluginId: botId,
      externalChatId,
      ...model,
    })
  }
  const found = findSessionByChat(externalChatId)
  if (!found) throw new Error(`The conversation of ${externalChatId} is gone.`)
  return found
}

/** A model is one of its provider: without one, the user's current choice answers. */
export const modelOf = (bot: PluginInstance | undefined) => ({
  providerId: bot?.providerId || null,
  modelId: (bot?.providerId && bot.model) || null,
})

interface Page {
  sessionId: string
  limit?: number
  offset?: number
  chatOnly?: boolean
}

export function listLatestMessages({ sessionId, limit = 50, offset = 0, chatOnly }: Page) {
  const all = listMessages(sessionId)
  // Summaries are for models, and repeat what stands there.
  const rows = chatOnly
    ? keepChatMessages(all, holdsResults).filter(({ source }) => source !== 'chat_summary')
    : all
  const end = Math.max(rows.length - offset, 0)
  return rows
    .slice(Math.max(end - limit, 0), end)
    .map(({ id, role, content, created_at, source }) => ({ id, role, content, created_at, source }))
}

const holdsResults = ({ content }: MessageRow) => /^\[\{"type":"tool_result"/.test(content)

/** In each conversation of a bot, the agent of its owner works in a folder of its own, unless he has chosen another. */
import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { chatOfKey } from '#shared/bot-chats.ts'
import { listBotSessions, listSessions } from '../db/sessions.ts'
import { getBotFolder, getChatFolder, getOwnerFolder } from './bot-list.ts'
import type { Conversations } from './conversations.ts'

/**
 * Gives conversations of earlier versions such a folder. Until then, the owner's agent works in the chat's folder, where
 * anybody has files written, or in the bot's, which all chats read. The owner's copies of the conversation move too; jobs
 * stay where their files lie.
 */
export async function moveOwners(conversations: Conversations): Promise<void> {
  const chats = listBotSessions().flatMap(({ id, plugin_id, external_chat_id }) => {
    const botId = plugin_id ?? ''
    const chatId = chatOfKey(botId, external_chat_id ?? '')
    const workingFolder = getOwnerFolder(botId, chatId)
    return chatId && !existsSync(workingFolder) ? { id, botId, chatId, workingFolder } : []
  })
  if (!chats.length) return
  const sessions = listSessions()
  for (const { id, botId, chatId, workingFolder } of chats) {
    const chatFolder = getChatFolder(botId, chatId)
    const patch = { workingFolder }
    for (const { id: sessionId, working_folder: folder } of sessions)
      if (folder === chatFolder || (folder === getBotFolder(botId) && sessionId === id))
        await conversations.updateSession({ id: sessionId, patch })
    // Once this folder exists, the conversation is never moved again, whatever folder its owner chooses.
    await mkdir(workingFolder, { recursive: true })
  }
}

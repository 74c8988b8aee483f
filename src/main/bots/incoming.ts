/**
 * The road of a message from its platform to the page: once, in the order of its chat, and past the commands that the
 * application answers itself.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { nanoid } from 'nanoid'
import { chatOfKey, keyOfChat } from '#shared/bot-chats.ts'
import { createTurns } from '#shared/in-turn.ts'
import type { PluginSessionTask, PluginState, StoppedAnswers } from '#shared/services/bots.ts'
import type { SessionRow } from '#shared/stored-records.ts'
import { VOICE_NOTE } from '#shared/voice-note.ts'
import type { Channel } from '../channel/channel.ts'
import { openConversations } from '../db/host-changes.ts'
import { type BotList, getBotFolder, getChatFolder } from './bot-list.ts'
import { findCommand } from './commands/commands.ts'
import { findConversation } from './conversations.ts'
import { createHandOver } from './hand-over.ts'
import { createIntake } from './intake.ts'
import type { MovedChats } from './moved-chats.ts'
import type { Hear, IncomingMessage } from './platform.ts'
import type { RunningBot } from './running-bot.ts'

/** How long the page may take to end its answers. A page that hangs must not keep people from clearing their chat. */
const LONGEST_STOP_MS = 2000

interface Source {
  running: RunningBot
  status(): PluginState['status']
  /** True once the bot is stopped. Messages that were still on their way are dropped then. */
  isStopped(): boolean
}

export type Router = ReturnType<typeof createRouter>

export function createRouter(channel: Channel, list: BotList, movedChats: MovedChats) {
  const inTurn = createTurns()
  const conversations = openConversations({ channel })
  const { handOver, forget, resume, tasksTaken, tasksDone } = createHandOver(channel)
  const openIntake = createIntake()
  const stopping = new Map<string, () => void>()

  /**
   * Ends the answers in one conversation, or all those of the bot. Settles once the page has stored what was written of
   * them.
   */
  const endAnswers = async (answers: StoppedAnswers): Promise<void> => {
    await forget(answers.pluginId, answers.sessionId)
    if (!channel.hasPage()) return
    const requestId = nanoid()
    const { promise, resolve } = Promise.withResolvers<void>()
    stopping.set(requestId, resolve)
    channel.emit('PluginHost.stopAnswers', { requestId, ...answers })
    const given = new AbortController()
    await Promise.race([promise, sleep(LONGEST_STOP_MS, undefined, given).catch(() => undefined)])
    given.abort()
    stopping.delete(requestId)
  }

  /** Also tells the chat that a half-written answer was interrupted. */
  const endAnswersIn = async (
    session: SessionRow,
    bot: RunningBot | undefined,
    byChat = false,
  ): Promise<void> => {
    const { id: sessionId, plugin_id: pluginId, external_chat_id } = session
    if (!pluginId) return
    const chatId = chatOfKey(pluginId, external_chat_id ?? '')
    await Promise.all([bot?.interruptReplies(chatId), endAnswers({ pluginId, sessionId, byChat })])
  }

  const route = async ({ running, status, isStopped }: Source, message: IncomingMessage): Promise<void> => {
    const { id: pluginId, type: pluginType } = running.bot
    const { chatId, content, images, audio } = message
    const text = content.trim()
    if (!text && !images?.length && !audio) return
    const bot = (await list.read()).find(({ id }) => id === pluginId)
    if (isStopped()) return
    const session = await findConversation(conversations, pluginId, bot, message)
    const platform = await running.platform()
    const supportsStreaming = platform?.openGrowingMessage !== undefined
    const command = findCommand(text)
    const answer = await command?.({
      botId: pluginId,
      type: pluginType,
      bot,
      status: status(),
      supportsStreaming,
      session,
      workingFolder: getBotFolder(pluginId),
      conversations,
      endAnswers: () => endAnswersIn(session, running, true),
    })
    if (answer) {
      running.send(chatId, answer.reply).catch((error) => {
        console.error('[PluginCommand] An answer could not be sent:', error)
      })
      console.log(`[PluginCommand] Answered for ${pluginId} in session ${session.id}`)
      if (!answer.request) return
    }
    if (bot?.features?.autoReply === false) return
    if (isStopped()) return
    const { messageId, chatType, senderId } = message
    const task: PluginSessionTask = {
      // For a command, the agent gets nothing of the chat's message, not even a picture or a name.
      ...(answer ? { chatId, messageId, chatType, senderId } : message),
      taskId: nanoid(),
      sessionId: session.id,
      pluginId,
      pluginType,
      content: answer?.request ?? (text || (images?.length ? '[User sent an image]' : VOICE_NOTE)),
      workingFolder: answer ? getBotFolder(pluginId) : getChatFolder(pluginId, chatId),
      supportsStreaming,
      isInit: answer !== undefined,
      receivedAt: Date.now(),
    }
    await handOver(task)
    console.log(`[AutoReply] Routed message of ${pluginId} to session ${session.id}`)
  }

  return {
    conversations,
    endAnswers,
    endAnswersIn,
    resume,
    tasksTaken,
    tasksDone,
    answersStopped: ({ requestId }: { requestId: string }) => stopping.get(requestId)?.(),

    /** Answers the function that takes the messages of one bot. */
    listenTo(source: Source): Hear {
      const { id } = source.running.bot
      const intake = openIntake(id)
      return (head, read) => {
        if (source.isStopped() || !intake.takes(head)) return
        inTurn(keyOfChat(id, head.chatId), async () => {
          if (head.formerId) return movedChats.note(id, { from: head.formerId, to: head.chatId })
          const message = await read()
          if (!message) return
          const chatId = await movedChats.findFirstId(id, message.chatId)
          await route(source, intake.limitPictures({ ...message, chatId }))
        }).catch((error) => console.error('[AutoReply] Failed to route incoming message:', error))
      }
    },
  }
}

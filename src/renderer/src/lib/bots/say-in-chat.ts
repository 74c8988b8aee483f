/** What is said in a chat without being asked there: by its owner's agents, or by a job. */
import { nanoid } from 'nanoid'
import { keyOfChat } from '#shared/bot-chats.ts'
import type { PluginChat, PluginSent } from '#shared/services/bots.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { whenSessionRests } from '../agent/runs.ts'
import { noteSent, noteTaken } from './deliver-answer.ts'

interface Options {
  signal?: AbortSignal | undefined
  /**
   * People of another chat have asked for the message: neither those here nor their agent must take it for the bot's own
   * word.
   */
  isForOthers?: boolean
  /** The message is sent for people of a chat, to their own chat or another one. */
  fromChat?: boolean
  /** Waits for a bot that is about to start with the application. */
  waitsForStart?: boolean
}

/** On a phone, a longer text would push `PASSED_ON`, the remark above it, off the screen. */
const LONGEST_PASSED_ON = 1000
const MOST_LINES = 20
const LINE_END = /\r\n|[\n\r\v\f\u0085\u2028\u2029]/

function passOn(content: string): string {
  const lines = content.trim().split(LINE_END)
  if (content.length > LONGEST_PASSED_ON || lines.length > MOST_LINES)
    throw new Error(`To another chat, send at most ${LONGEST_PASSED_ON} letters in ${MOST_LINES} lines.`)
  return [PASSED_ON, ...lines.map((line) => `> ${line}`)].join('\n')
}

/**
 * Sends a message into a chat, and puts it into the chat's conversation: whoever answers there next has to know it. Fails
 * when it does not arrive.
 */
export async function sayInChat(
  { pluginId, chatId }: PluginChat,
  content: string,
  { signal, isForOthers, fromChat, waitsForStart }: Options = {},
): Promise<PluginSent> {
  const told = isForOthers ? passOn(content) : content
  const request = {
    pluginId,
    ...(waitsForStart && { waitsForStart }),
    ...(fromChat && { fromChat }),
    action: 'sendMessage' as const,
    params: { chatId, content: told },
  }
  const sent = (await ipcClient.invoke('PluginHost.execPlugin', request, signal)) as PluginSent
  const key = keyOfChat(pluginId, chatId)
  const session = await ipcClient.invoke('PluginHost.findSessionByChat', key).catch(() => null)
  if (session) await noteSaid(session.id, told, { sent })
  return sent
}

const PASSED_ON = '另一聊天中的用户请我转达：\nSomebody in another chat has asked me to pass this on:'

/** Puts a message into the conversation of its chat. With a `reason`, the bot's owner sees there why it has not arrived. */
export async function noteSaid(
  sessionId: string,
  content: string,
  { sent, reason }: { sent?: PluginSent; reason?: string },
): Promise<void> {
  const chat = useChatStore.getState()
  if (!chat.sessions.some(({ id }) => id === sessionId)) await chat.loadSessionRow(sessionId)
  whenSessionRests(sessionId, () => {
    const id = nanoid()
    chat.addMessage(sessionId, {
      ...{ id, role: 'assistant', source: 'bot', createdAt: Date.now() },
      content: [{ type: 'text', text: content }],
    })
    if (reason !== undefined) noteTaken(sessionId, id, reason)
    if (sent) noteSent(sent, { sessionId, id })
  })
}

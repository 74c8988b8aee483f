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
  /** People of another chat have wished it: neither those here nor their agent must take it for the bot's own word. */
  isForOthers?: boolean
  /** People of a chat have it sent, there or in another one. */
  fromChat?: boolean
  /** For a bot that is about to start with the application. */
  waitsForStart?: boolean
}

/** More would leave nothing of the remark above it on a phone. */
const LONGEST_PASSED_ON = 1000
const MOST_LINES = 20
const LINE_END = /\r\n|[\n\r\v\f\u0085\u2028\u2029]/

function passOn(content: string): string {
  const lines = content.trim().split(LINE_END)
  if (content.length > LONGEST_PASSED_ON || lines.length > MOST_LINES)
    throw new Error(`To another chat, send at most ${LONGEST_PASSED_ON} letters in ${MOST_LINES} lines.`)
  return [PASSED_ON, ...lines.map((line) => `> ${line}`)].join('\n')
}

/** Whoever answers there next has to know it: it stands in the chat's conversation too. Fails when it does not arrive. */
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

/** Puts it into the conversation of the chat. With a `reason`, its owner sees there why it has not arrived. */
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

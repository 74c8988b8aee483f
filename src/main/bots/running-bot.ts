/**
 * A bot from its start to its stop. It delivers what it is given to each chat in order: once, however long there is no
 * connection (`connection.ts`).
 */

import { forgetOldest } from '#shared/forget-oldest.ts'
import { createTurns } from '#shared/in-turn.ts'
import type { PluginInstance, PluginProviderDescriptor, PluginSent } from '#shared/services/bots.ts'
import { type ConnectionState, keepConnected } from './connection.ts'
import { OwnerNeeded, unlessFailing } from './failures.ts'
import { createOpenReplies } from './open-replies.ts'
import { type Hear, loadPlatform, type OpenPlatform, type Platform } from './platform.ts'
import { findProvider } from './providers.ts'

interface Options {
  hear: Hear
  onState(state: ConnectionState): void
  /** Called when the platform had taken a message, and then did not deliver it. */
  onLost(messageId: string, reason: string): void
}

/** How the sender of a message can cancel it, and follow what has arrived. */
interface Delivery {
  /** Cancels what is not sent yet. */
  wanted?: AbortSignal | undefined
  /** Called with the pieces that are left, each time one has arrived. */
  noteLeft?: ((pieces: string[]) => void) | undefined
}

/** How many messages are remembered with their chats: a reply names only the message. */
const KNOWN_MESSAGES = 1000

export type RunningBot = ReturnType<typeof runBot>

export function runBot(bot: PluginInstance, { hear, onState, onLost }: Options) {
  const takeTurn = createTurns()
  const chatsOfMessages = new Map<string, string>()
  let deliveries = 0
  /** True from when a delivery had to wait until nothing is left to deliver. */
  let isLate = false
  /** The bot is being stopped: it finishes the messages that are growing, and opens no new one. */
  let isLeaving = false

  const hearAndRemember: Hear = (head, read) => {
    if (signal.aborted) return
    const { messageId, chatId } = head
    chatsOfMessages.delete(messageId)
    if (messageId) chatsOfMessages.set(messageId, chatId)
    forgetOldest(chatsOfMessages, KNOWN_MESSAGES)
    hear(head, read)
  }

  const opened = openPlatform(bot, hearAndRemember, (note) => connection.setNote(note), onLost)
  const connection = keepConnected(opened, {
    onState,
    onDelay() {
      isLate = true
    },
  })
  const { signal, untilTaken } = connection
  const replies = createOpenReplies(untilTaken)

  const inTurn = async <Answer>(chatId: string, deliver: () => Promise<Answer>): Promise<Answer> => {
    deliveries++
    try {
      return await takeTurn(chatId, deliver)
    } finally {
      if (!--deliveries) isLate = false
    }
  }

  /** Sends the texts one after the other. Fails when there is nothing to send, which platforms refuse too. */
  const sendPieces = async (
    texts: string[],
    sendOne: (platform: Platform, piece: string) => Promise<PluginSent>,
    { wanted, noteLeft }: Delivery = {},
  ): Promise<PluginSent> => {
    const platform = await opened
    const pieces = texts.flatMap((text) => platform.split(text))
    let sent: PluginSent | undefined
    for (const [index, piece] of pieces.entries()) {
      sent = await untilTaken(() => sendOne(platform, piece), wanted)
      noteLeft?.(pieces.slice(index + 1))
    }
    if (!sent) throw new Error('The message is empty.')
    return sent
  }
  const sendTo = (chatId: string, texts: string[], delivery?: Delivery) =>
    sendPieces(texts, (platform, piece) => platform.send(chatId, piece), delivery)

  return {
    bot,
    /** Undefined when the platform could not be opened, for example because a setting is missing. */
    platform: () => opened.catch(() => undefined),
    whenTried: connection.whenTried,
    connectAnew: connection.connectAnew,

    send: (chatId: string, text: string, delivery?: Delivery) =>
      inTurn(chatId, () => sendTo(chatId, [text], delivery)),
    /** Sends what was left of a text when the application ended. */
    sendRest: (chatId: string, pieces: string[], noteLeft: Delivery['noteLeft']) =>
      inTurn(chatId, () => sendTo(chatId, pieces, { noteLeft })),

    async reply(messageId: string, text: string, wanted?: AbortSignal): Promise<PluginSent> {
      const platform = await opened
      const chatId = chatsOfMessages.get(messageId) ?? ''
      if (!chatId && !platform.feishu)
        throw new Error(
          'The bot has not got this message since it was started. Send one to its chat instead.',
        )
      return inTurn(chatId, () =>
        sendPieces([text], (platform, piece) => platform.reply({ chatId, messageId }, piece), { wanted }),
      )
    },

    /** Sends what only some platforms can, such as files, in the order of the chat. */
    deliver: <Answer>(chatId: string, attempt: () => Promise<Answer>, wanted: AbortSignal) =>
      inTurn(chatId, () => untilTaken(unlessFailing(attempt), wanted)),

    /**
     * False where the platform has no growing messages, and while other messages are late: the new one would overtake them.
     */
    async openReply(chatId: string, text: string, replyTo?: string): Promise<boolean> {
      const platform = await opened
      if (!platform.openGrowingMessage || isLate || isLeaving || signal.aborted) return false
      return replies.open(chatId, platform.openGrowingMessage(chatId, text, replyTo))
    },
    updateReply: replies.update,
    hasReply: replies.has,

    /**
     * False when the chat has no growing message. If the text is cancelled before it is complete, the chat sees that it was
     * interrupted.
     */
    async finishReply(chatId: string, text: string, delivery: Delivery): Promise<boolean> {
      const { wanted, noteLeft } = delivery
      const reply = replies.take(chatId)
      if (!reply) return false
      await inTurn(chatId, async () => {
        // `finish` replaces all that the message shows, so it may be repeated.
        const finish = unlessFailing(() => reply.finish(text))
        const left = await untilTaken(finish, wanted).catch((error) => {
          if (wanted?.aborted) void replies.interrupt(reply)
          if (signal.aborted || wanted?.aborted) throw error
          console.warn('[PluginStream] The answer is sent in messages, since its own was refused:', error)
          return text
        })
        noteLeft?.([left])
        if (left.trim()) await sendTo(chatId, [left], delivery)
      })
      return true
    },
    interruptReplies: replies.interruptAll,

    async stop(): Promise<void> {
      isLeaving = true
      await replies.interruptAll()
      connection.end()
    },
  }
}

async function openPlatform(...[bot, ...how]: Parameters<OpenPlatform>): Promise<Platform> {
  const provider = findProvider(bot.type)
  if (!provider) throw new OwnerNeeded(`There are no bots of the type ${bot.type}.`, null)
  checkConfig(bot, provider)
  return (await loadPlatform[provider.type]())(bot, ...how)
}

function checkConfig({ config }: PluginInstance, { configSchema }: PluginProviderDescriptor): void {
  const required = configSchema.filter((field) => field.required)
  if (required.every(({ key }) => config[key])) return
  const names = required.map(({ key }) =>
    key
      .replace(/[A-Z]/g, ' $&')
      .replace(/^./, (letter) => letter.toUpperCase())
      .replace(/\bId\b/, 'ID'),
  )
  const list = new Intl.ListFormat('en').format(names)
  throw new OwnerNeeded(`Missing required config: ${list} must be provided`, 'missing')
}

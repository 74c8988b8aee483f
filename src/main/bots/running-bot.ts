/**
 * A bot from its start to its stop. It listens as long as its platform lets it, comes back by itself after every loss, and
 * delivers what it is given to each chat in order: once, however long there is no connection.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { errorMessage } from '#shared/error-message.ts'
import type { PluginInstance, PluginSent, PluginState } from '#shared/services/bots.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import { NotYet, OwnerNeeded, waitAfter } from './failures.ts'
import { GrowingReply } from './growing-reply.ts'
import { createTurns } from './in-turn.ts'
import { type Hear, loadPlatform, type Platform } from './platform.ts'
import { findProvider } from './providers.ts'

interface Options {
  hear: Hear
  onState(state: Omit<PluginState, 'pluginId'>): void
}

/** A connection that has held for so long was a good one, and the next one is tried at once. */
const STEADY_MS = 30_000
/** The application waits no longer than two seconds for all of its bots. */
const LONGEST_FAREWELL_MS = 1500
/** For replies to single messages. */
const KNOWN_MESSAGES = 1000

export type RunningBot = ReturnType<typeof runBot>

export function runBot(bot: PluginInstance, { hear, onState }: Options) {
  const ending = new AbortController()
  const { signal } = ending
  const inTurn = createTurns()
  const replies = new Map<string, GrowingReply>()
  const chatsOfMessages = new Map<string, string>()
  const firstAttempt = Promise.withResolvers<void>()
  let endedBy: OwnerNeeded | undefined
  let interrupted: Promise<unknown> = Promise.resolve()

  const tell = (state: Omit<PluginState, 'pluginId'>) => {
    if (signal.aborted) return
    onState(state)
    firstAttempt.resolve()
  }

  const end = (reason: OwnerNeeded) => {
    if (signal.aborted) return
    endedBy = reason
    tell({ status: 'error', reason: reason.message })
    ending.abort()
  }

  const hearAndRemember: Hear = (head, read) => {
    if (signal.aborted) return
    const { messageId, chatId } = head
    chatsOfMessages.delete(messageId)
    if (messageId) chatsOfMessages.set(messageId, chatId)
    const [oldest] = chatsOfMessages.keys()
    if (chatsOfMessages.size > KNOWN_MESSAGES && oldest) chatsOfMessages.delete(oldest)
    hear(head, read)
  }

  const open = async (): Promise<Platform> => {
    const load = loadPlatform[bot.type]
    if (!load) throw new OwnerNeeded(`There are no bots of the type ${bot.type}.`)
    checkConfig(bot)
    return (await load())(bot, hearAndRemember)
  }
  const opened = open()

  const listen = async () => {
    const platform = await opened
    for (let failures = 0; !signal.aborted; failures++) {
      const attempt = new AbortController()
      let reason: unknown
      try {
        const { lost, note } = await platform.listen(AbortSignal.any([signal, attempt.signal]))
        const since = performance.now()
        tell({ status: 'running', reason: note })
        reason = await unlessAborted(lost, signal)
        if (performance.now() - since > STEADY_MS) failures = 0
      } catch (error) {
        reason = error
      } finally {
        attempt.abort()
      }
      if (reason instanceof OwnerNeeded) throw reason
      tell({ status: 'connecting', reason: errorMessage(reason) })
      const wait = (reason instanceof NotYet && reason.waitMs) || waitAfter(failures)
      await sleep(wait, undefined, { signal }).catch(() => undefined)
    }
  }
  listen().catch((error) => end(error instanceof OwnerNeeded ? error : new OwnerNeeded(errorMessage(error))))

  /** Until the platform has taken or refused it. */
  const untilTaken = async <Answer>(attempt: () => Promise<Answer>, wanted = signal): Promise<Answer> => {
    const both = AbortSignal.any([signal, wanted])
    for (let failures = 0; ; failures++) {
      if (both.aborted) throw endedBy ?? new Error('It was not sent: the bot or its agent has been stopped.')
      try {
        return await attempt()
      } catch (error) {
        if (error instanceof OwnerNeeded) end(error)
        if (!(error instanceof NotYet)) throw error
        await sleep(error.waitMs ?? waitAfter(failures), undefined, { signal: both }).catch(() => undefined)
      }
    }
  }

  /** One after the other. Fails when there is nothing to send, which platforms refuse too. */
  const sendPieces = async (
    text: string,
    sendOne: (platform: Platform, piece: string) => Promise<PluginSent>,
    wanted?: AbortSignal,
  ): Promise<PluginSent> => {
    const platform = await opened
    let sent: PluginSent | undefined
    for (const piece of platform.split(text)) {
      sent = await untilTaken(() => sendOne(platform, piece), wanted)
    }
    if (!sent) throw new Error('The message is empty.')
    return sent
  }
  const sendTo = (chatId: string, text: string, wanted?: AbortSignal) =>
    sendPieces(text, (platform, piece) => platform.send(chatId, piece), wanted)

  return {
    bot,
    /** Undefined until it is loaded, which it never is when something is missing in its settings. */
    platform: () => opened.catch(() => undefined),
    /** Whether it runs, has been refused or is on its way. */
    whenTried: firstAttempt.promise,

    send: (chatId: string, text: string, wanted?: AbortSignal) =>
      inTurn(chatId, () => sendTo(chatId, text, wanted)),

    async reply(messageId: string, text: string, wanted?: AbortSignal): Promise<PluginSent> {
      const platform = await opened
      const chatId = chatsOfMessages.get(messageId) ?? ''
      if (!chatId && !platform.feishu)
        throw new Error(
          'The bot has not got this message since it was started. Send one to its chat instead.',
        )
      return inTurn(chatId, () =>
        sendPieces(text, (platform, piece) => platform.reply({ chatId, messageId }, piece), wanted),
      )
    },

    /** For what only some platforms can send, in the order of its chat. */
    deliver: <Answer>(chatId: string, attempt: () => Promise<Answer>, wanted: AbortSignal) =>
      inTurn(chatId, () => untilTaken(attempt, wanted)),

    /** False where the platform has no messages that grow. */
    async openReply(chatId: string, text: string, replyTo?: string): Promise<boolean> {
      const platform = await opened
      if (!platform.openGrowingMessage || signal.aborted) return false
      const message = await platform.openGrowingMessage(chatId, text, replyTo)
      const before = replies.get(chatId)
      replies.set(chatId, new GrowingReply(message))
      await before?.interrupt().catch(tellUnfinished)
      return true
    },

    updateReply(chatId: string, text: string): boolean {
      replies.get(chatId)?.update(text)
      return replies.has(chatId)
    },

    /** False when none is open. */
    async finishReply(chatId: string, text: string): Promise<boolean> {
      const reply = replies.get(chatId)
      if (!reply) return false
      replies.delete(chatId)
      await inTurn(chatId, async () => {
        // What was shown already is put right by whatever comes last, however often it is sent.
        const left = await untilTaken(() => reply.finish(text)).catch((error) => {
          if (signal.aborted) throw error
          console.warn('[PluginStream] The answer is sent in messages, since its own was refused:', error)
          return text
        })
        if (left.trim()) await sendTo(chatId, left)
      })
      return true
    },

    /** Nobody writes them any more: those of one chat, or all. Settles once that shows in all of them. */
    async interruptReplies(chatId?: string): Promise<void> {
      const chats = chatId === undefined ? [...replies.keys()] : [chatId]
      const open = chats.flatMap((chat) => replies.get(chat) ?? [])
      for (const chat of chats) replies.delete(chat)
      const ending = open.map((reply) => reply.interrupt().catch(tellUnfinished))
      interrupted = Promise.all([interrupted, ...ending])
      await interrupted
    },

    async stop(): Promise<void> {
      await Promise.race([this.interruptReplies(), sleep(LONGEST_FAREWELL_MS, undefined, { ref: false })])
      ending.abort()
      firstAttempt.resolve()
    },
  }
}

const tellUnfinished = (error: unknown) =>
  console.warn('[PluginStream] An answer could not be finished:', errorMessage(error))

function checkConfig({ type, config }: PluginInstance): void {
  const required = findProvider(type)?.configSchema.filter((field) => field.required) ?? []
  if (required.every(({ key }) => config[key])) return
  const names = required.map(({ key }) =>
    key
      .replace(/[A-Z]/g, ' $&')
      .replace(/^./, (letter) => letter.toUpperCase())
      .replace(/\bId\b/, 'ID'),
  )
  const list = new Intl.ListFormat('en').format(names)
  throw new OwnerNeeded(`Missing required config: ${list} must be provided`)
}

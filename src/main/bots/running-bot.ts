/**
 * A bot from its start to its stop. It listens as long as its platform lets it, comes back by itself after every loss, and
 * delivers what it is given to each chat in order: once, however long there is no connection.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { errorMessage } from '#shared/error-message.ts'
import type { PluginInstance, PluginSent, PluginState } from '#shared/services/bots.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import { NotYet, OwnerNeeded, Unreachable, waitAfter } from './failures.ts'
import { GrowingReply } from './growing-reply.ts'
import { createTurns } from './in-turn.ts'
import { type Hear, loadPlatform, type Platform } from './platform.ts'
import { findProvider } from './providers.ts'

interface Options {
  hear: Hear
  onState(state: State): void
}

type State = Omit<PluginState, 'pluginId'>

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
  const takeTurn = createTurns()
  const replies = new Map<string, GrowingReply>()
  /** With their chats, in which they do not stand yet. */
  const opening = new Map<Promise<GrowingReply>, string>()
  const chatsOfMessages = new Map<string, string>()
  const firstAttempt = Promise.withResolvers<void>()
  let endedBy: OwnerNeeded | undefined
  /** It only finishes what has grown already. */
  let isLeaving = false
  let interrupted: Promise<unknown> = Promise.resolve()
  let connection: State = { status: 'connecting', reason: undefined }
  let attempt = new AbortController()
  let failedAttempts = 0
  /** Of each delivery that waits for the network, why it does: a relay on this machine is still heard then. */
  const unreached = new Map<object, string>()
  let waits = new AbortController()
  /** Since the network was away, until all that has gathered is delivered. */
  let isLate = false
  let deliveries = 0

  const showState = () => {
    if (signal.aborted) return
    const [reason] = unreached.values()
    onState(reason && connection.status === 'running' ? { status: 'connecting', reason } : connection)
  }
  const tell = (state: State) => {
    connection = state
    showState()
    firstAttempt.resolve()
  }

  /** Until the next attempt is due, or another one has got through. */
  const waitAfterFailure = async (error: unknown, failures: number, began: number, wanted = signal) => {
    const wished = error instanceof NotYet ? error.waitMs : undefined
    const ended = wished ? wanted : AbortSignal.any([wanted, waits.signal])
    const ms = wished ?? waitAfter(failures, performance.now() - began)
    await sleep(ms, undefined, { signal: ended }).catch(() => undefined)
  }
  const endWaits = () => {
    waits.abort()
    waits = new AbortController()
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
    while (!signal.aborted) {
      let began = performance.now()
      attempt = new AbortController()
      const ended = AbortSignal.any([signal, attempt.signal])
      let reason: unknown
      try {
        const listening = await unlessAborted(platform.listen(ended), ended)
        if (listening) {
          const since = performance.now()
          tell({ status: 'running', reason: listening.note })
          endWaits()
          reason = await unlessAborted(listening.lost, ended)
          began = performance.now()
          if (began - since > STEADY_MS) failedAttempts = 0
        }
      } catch (error) {
        reason = error
      }
      if (reason instanceof OwnerNeeded) throw reason
      if (ended.aborted) {
        tell({ status: 'connecting', reason: 'The computer was asleep.' })
        continue
      }
      attempt.abort()
      tell({ status: 'connecting', reason: errorMessage(reason) })
      await waitAfterFailure(reason, failedAttempts++, began)
    }
  }
  listen().catch((error) => end(error instanceof OwnerNeeded ? error : new OwnerNeeded(errorMessage(error))))

  /** Until the platform has taken or refused it. */
  const untilTaken = async <Answer>(deliver: () => Promise<Answer>, wanted = signal): Promise<Answer> => {
    const both = AbortSignal.any([signal, wanted])
    try {
      for (let failures = 0; ; failures++) {
        if (both.aborted)
          throw endedBy ?? new Error('It was not sent: the bot or its agent has been stopped.')
        const began = performance.now()
        try {
          const answer = await deliver()
          if (unreached.delete(deliver)) endWaits()
          return answer
        } catch (error) {
          if (error instanceof OwnerNeeded) end(error)
          if (!(error instanceof NotYet)) throw error
          isLate = true
          if (error instanceof Unreachable) unreached.set(deliver, error.message)
          else unreached.delete(deliver)
          showState()
          await waitAfterFailure(error, failures, began, both)
        }
      }
    } finally {
      unreached.delete(deliver)
      showState()
    }
  }

  const interrupt = (reply: GrowingReply) => untilTaken(() => reply.interrupt()).catch(tellUnfinished)

  const inTurn = async <Answer>(chatId: string, deliver: () => Promise<Answer>): Promise<Answer> => {
    deliveries++
    try {
      return await takeTurn(chatId, deliver)
    } finally {
      if (!--deliveries) isLate = false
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

    /** False where the platform has no messages that grow, and while others are late: it would overtake them. */
    async openReply(chatId: string, text: string, replyTo?: string): Promise<boolean> {
      const platform = await opened
      if (!platform.openGrowingMessage || isLate || isLeaving || signal.aborted) return false
      const message = platform.openGrowingMessage(chatId, text, replyTo)
      const opens = message.then((message) => new GrowingReply(message))
      opening.set(opens, chatId)
      let isWanted = false
      const reply = await opens.finally(() => {
        isWanted = opening.delete(opens)
      })
      // Whoever has interrupted it meanwhile finishes it as well.
      if (!isWanted) return false
      const before = replies.get(chatId)
      replies.set(chatId, reply)
      await before?.interrupt().catch(tellUnfinished)
      return true
    },

    updateReply(chatId: string, text: string): boolean {
      replies.get(chatId)?.update(text)
      return replies.has(chatId)
    },

    /** False when none is open. When it is not wanted any more before it is there, the chat sees that it was interrupted. */
    async finishReply(chatId: string, text: string, wanted: AbortSignal): Promise<boolean> {
      const reply = replies.get(chatId)
      if (!reply) return false
      replies.delete(chatId)
      await inTurn(chatId, async () => {
        // What was shown already is put right by whatever comes last, however often it is sent.
        const left = await untilTaken(() => reply.finish(text), wanted).catch((error) => {
          if (wanted.aborted) void interrupt(reply)
          if (signal.aborted || wanted.aborted) throw error
          console.warn('[PluginStream] The answer is sent in messages, since its own was refused:', error)
          return text
        })
        if (left.trim()) await sendTo(chatId, left, wanted)
      })
      return true
    },

    /** Nobody writes them any more: those of one chat, or all. Settles once that shows in them, or may take long. */
    async interruptReplies(chatId?: string): Promise<void> {
      const isMeant = (chat: string) => chatId === undefined || chat === chatId
      const open = [...replies].flatMap(([chat, reply]) =>
        isMeant(chat) && replies.delete(chat) ? reply : [],
      )
      const coming = [...opening].flatMap(([reply, chat]) =>
        isMeant(chat) && opening.delete(reply) ? reply.then(interrupt, () => undefined) : [],
      )
      interrupted = Promise.all([interrupted, ...open.map(interrupt), ...coming])
      await Promise.race([interrupted, sleep(LONGEST_FAREWELL_MS, undefined, { ref: false })])
    },

    /** The machine has slept, and whatever it is connected with may be gone without a word. */
    connectAnew(): void {
      failedAttempts = 0
      attempt.abort()
      endWaits()
    },

    async stop(): Promise<void> {
      isLeaving = true
      await this.interruptReplies()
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

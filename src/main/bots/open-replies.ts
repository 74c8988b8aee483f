/** The answers that a bot shows while they are written, one in each chat. */
import { setTimeout as sleep } from 'node:timers/promises'
import { errorMessage } from '#shared/error-message.ts'
import type { Connection } from './connection.ts'
import { GrowingReply } from './growing-reply.ts'
import type { GrowingMessage } from './platform.ts'

/** The application waits no longer than two seconds for all of its bots. */
const LONGEST_FAREWELL_MS = 1500

export function createOpenReplies(untilTaken: Connection['untilTaken']) {
  const replies = new Map<string, GrowingReply>()
  /** Replies that the platform has not opened yet, with the ids of their chats. */
  const opening = new Map<Promise<GrowingReply>, string>()
  let interrupted: Promise<unknown> = Promise.resolve()

  const interrupt = (reply: GrowingReply) => untilTaken(() => reply.interrupt()).catch(tellUnfinished)

  return {
    /** False when the reply was interrupted before the platform had opened it. */
    async open(chatId: string, message: Promise<GrowingMessage>): Promise<boolean> {
      const opens = message.then((message) => new GrowingReply(message))
      opening.set(opens, chatId)
      let isWanted = false
      const reply = await opens.finally(() => {
        isWanted = opening.delete(opens)
      })
      // `interruptAll` has taken this reply meanwhile, and ends it.
      if (!isWanted) return false
      const before = replies.get(chatId)
      replies.set(chatId, reply)
      await before?.interrupt().catch(tellUnfinished)
      return true
    },

    update(chatId: string, text: string): boolean {
      replies.get(chatId)?.update(text)
      return replies.has(chatId)
    },

    has: (chatId: string) => replies.has(chatId),

    /** Hands over the chat's reply. The caller has to finish or interrupt it. */
    take(chatId: string): GrowingReply | undefined {
      const reply = replies.get(chatId)
      replies.delete(chatId)
      return reply
    },

    interrupt,

    /**
     * Ends the replies of one chat, or all, since nobody writes them any more. Settles once their chats show that, or after
     * `LONGEST_FAREWELL_MS`.
     */
    async interruptAll(chatId?: string): Promise<void> {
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
  }
}

const tellUnfinished = (error: unknown) =>
  console.warn('[PluginStream] An answer could not be finished:', errorMessage(error))

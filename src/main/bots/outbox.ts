/**
 * The messages that have to arrive in a chat, however long its platform cannot be reached, and even when the application
 * ends meanwhile.
 */
import { nanoid } from 'nanoid'
import { errorMessage } from '#shared/error-message.ts'
import type { KeptMessage, PluginChat } from '#shared/services/bots.ts'
import type { Channel } from '../channel/channel.ts'
import * as store from '../db/bot-mail.ts'
import { tryToStore } from '../db/changes.ts'
import type { RunningBot } from './running-bot.ts'

/** Nobody waits for an older answer any more. */
const LONGEST_WAIT_MS = 24 * 3_600_000

/** Sends an answer, and calls `noteLeft` with the pieces that are left each time one has arrived. */
type Deliver<Answer> = (noteLeft: (pieces: string[]) => void) => Promise<Answer>

export function createOutbox(channel: Pick<Channel, 'emit'>) {
  let isClosing = false

  const deliver = async <Answer>(answer: store.KeptAnswer, send: Deliver<Answer>): Promise<Answer> => {
    const { id, sessionId = '', messageId = '' } = answer
    let reason: string | undefined
    try {
      return await send((pieces) => void keep(() => store.putAnswer({ ...answer, pieces })))
    } catch (error) {
      reason = errorMessage(error)
      throw error
    } finally {
      // An answer that was cut off because the application quits stays stored, and is sent after the next start.
      if (!isClosing) {
        await keep(() => store.deleteAnswer(id))
        if (messageId) channel.emit('PluginHost.messageTaken', { sessionId, messageId, reason })
      }
    }
  }

  return {
    async send<Answer>(
      { pluginId, chatId, content }: PluginChat & { content: string },
      { sessionId, messageId }: KeptMessage,
      send: Deliver<Answer>,
    ): Promise<Answer> {
      const place = { pluginId, chatId, sessionId, messageId }
      const answer = { id: nanoid(), ...place, pieces: [content], createdAt: Date.now() }
      await keep(() => store.putAnswer(answer))
      return deliver(answer, send)
    },

    /** Sends what was left when the application ended. */
    resume(bot: RunningBot): void {
      for (const answer of store.listAnswers(bot.bot.id)) {
        const { chatId, pieces, createdAt } = answer
        const isLate = Date.now() - createdAt > LONGEST_WAIT_MS
        deliver(answer, async (noteLeft) => {
          if (isLate) throw new Error('It is more than a day old.')
          await bot.sendRest(chatId, pieces, noteLeft)
        }).catch((error) => console.error('[AutoReply] An answer from before could not be delivered:', error))
      }
    },

    /** Deletes the unsent answers of a bot that was removed. */
    forget: (botId: string) => keep(() => store.deleteAnswersOf(botId)),

    close() {
      isClosing = true
    },
  }
}

const keep = (change: () => void) => tryToStore(change, '[AutoReply] An answer could not be kept')

export type Outbox = ReturnType<typeof createOutbox>

/** Which messages of a bot are taken: each once, none that is old, and no more than people write. */
import { forgetOldest } from '#shared/forget-oldest.ts'
import { listQuestions } from '../db/bot-mail.ts'
import { survivingDamage } from '../db/database.ts'
import { joinText } from './notes.ts'
import type { IncomingMessage, MessageHead } from './platform.ts'

/** A message this old is not answered: whoever wrote it has asked somebody else by now. */
const STALE_MS = 15 * 60_000
/**
 * How many messages are remembered for each bot. Counted apart, so that a flood at one bot makes no other forget its own.
 */
const KNOWN_MESSAGES = 2000
/** Messages taken for each bot. More would only keep the other bots, and the disk, from their work. */
const MOST_A_MINUTE = 600
/**
 * Messages taken of one person, who must not use up `MOST_A_MINUTE` alone, in whatever chats. Some people forward a hundred
 * messages at once.
 */
const MOST_OF_ONE = 200
/** The first messages of each person in a minute are always taken, however many the others write. */
const ALWAYS_HEARD = 10
/** Pictures taken for each bot. They wait in the page until the chat's answer under way has ended. */
const MOST_BYTES_A_MINUTE = 200 * 1024 * 1024
/** Pictures of one person that get through, whatever the others send. */
const BYTES_ALWAYS_TAKEN = 20 * 1024 * 1024

export function createIntake() {
  /**
   * The messages that each bot has taken. They outlast a new start of the bot, after which platforms repeat what it may have
   * missed. After a start of the application, those that still wait for an answer are known.
   */
  const knownOf = new Map<string, Set<string>>()

  return function openIntake(botId: string) {
    const known =
      knownOf.get(botId) ??
      new Set(survivingDamage(() => listQuestions(botId)).flatMap(({ task }) => nameOf(task) ?? []))
    knownOf.set(botId, known)
    let minute = beginMinute()

    return {
      takes({ chatId, messageId, senderId, timestamp }: MessageHead): boolean {
        const name = nameOf({ chatId, messageId })
        if (!chatId || (name && known.has(name))) return false
        if (timestamp && timestamp < Date.now() - STALE_MS) {
          console.warn(`[AutoReply] A message of ${new Date(timestamp)} is too old.`)
          return false
        }
        if (performance.now() - minute.began > 60_000) minute = beginMinute()
        const own = minute.findWriter(senderId || chatId)
        if (own.heard >= MOST_OF_ONE || (own.heard >= ALWAYS_HEARD && minute.heard >= MOST_A_MINUTE)) {
          if (!minute.isTold) console.warn(`[AutoReply] ${botId} gets too many messages; some are left out.`)
          minute.isTold = true
          return false
        }
        minute.heard++
        own.heard++
        if (name) known.add(name)
        forgetOldest(known, KNOWN_MESSAGES)
        return true
      },

      /** The message without its pictures, once there are too many of them. */
      limitPictures(message: IncomingMessage): IncomingMessage {
        const own = minute.findWriter(message.senderId || message.chatId)
        for (const { base64 } of message.images ?? []) {
          minute.bytes += base64.length
          own.bytes += base64.length
        }
        const isTooMuch = minute.bytes > MOST_BYTES_A_MINUTE && own.bytes > BYTES_ALWAYS_TAKEN
        return isTooMuch ? withoutPictures(message) : message
      },
    }
  }
}

interface Sent {
  heard: number
  /** Of pictures. */
  bytes: number
}

/** The name by which a message that comes twice is known. Ids are unique only within a chat, and some relays give none. */
const nameOf = ({ chatId, messageId }: Pick<MessageHead, 'chatId' | 'messageId'>) =>
  messageId ? JSON.stringify([chatId, messageId]) : undefined

function beginMinute() {
  const writers = new Map<string, Sent>()
  return {
    began: performance.now(),
    heard: 0,
    bytes: 0,
    isTold: false,
    findWriter(id: string): Sent {
      const sent = writers.get(id) ?? { heard: 0, bytes: 0 }
      writers.set(id, sent)
      return sent
    },
  }
}

const withoutPictures = ({ images, content, ...message }: IncomingMessage): IncomingMessage => ({
  ...message,
  content: joinText(content, images?.length ? '[User sent an image, but there were too many at once]' : ''),
})

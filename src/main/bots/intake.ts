/** Which messages of a bot are taken: each once, none that is old, and no more than people write. */
import { joinText } from './pictures.ts'
import type { IncomingMessage, MessageHead } from './platform.ts'
import { getPlatformTime } from './request.ts'

/** Whoever has waited for longer has asked somebody else. */
const STALE_MS = 15 * 60_000
/** Of each bot: one that is flooded forgets nothing for the others. */
const KNOWN_MESSAGES = 2000
/** No chat of people is as busy. More would only keep the other bots, and the disk, from their work. */
const MOST_A_MINUTE = 600
/** Of their pictures, with which they wait in the page until the chat's answer under way has ended. */
const MOST_BYTES_A_MINUTE = 200 * 1024 * 1024

export function createIntake() {
  /** Also from before a new start of the bot, after which platforms repeat what it may have missed. */
  const knownOf = new Map<string, Set<string>>()

  /** Platforms repeat what they hold for lost. Their ids are unique only within a chat. */
  const isRepeated = (botId: string, { chatId, messageId }: MessageHead): boolean => {
    if (!messageId) return false
    const known = knownOf.get(botId) ?? new Set()
    knownOf.set(botId, known)
    const name = JSON.stringify([chatId, messageId])
    if (known.has(name)) return true
    known.add(name)
    const [oldest] = known
    if (known.size > KNOWN_MESSAGES && oldest) known.delete(oldest)
    return false
  }

  return function openIntake(botId: string) {
    let minute = 0
    let heard = 0
    let bytes = 0
    return {
      takes(head: MessageHead): boolean {
        const { chatId, timestamp } = head
        if (!chatId || isRepeated(botId, head)) return false
        if (timestamp && timestamp < getPlatformTime() - STALE_MS) {
          console.warn(`[AutoReply] A message of ${new Date(timestamp)} is too old.`)
          return false
        }
        const now = Math.floor(Date.now() / 60_000)
        if (now !== minute) [minute, heard, bytes] = [now, 0, 0]
        if (++heard === MOST_A_MINUTE)
          console.warn(`[AutoReply] ${botId} gets too many messages; the rest of this minute is left out.`)
        return heard < MOST_A_MINUTE
      },

      /** The message without its pictures, once there are too many of them. */
      limitPictures(message: IncomingMessage): IncomingMessage {
        for (const { base64 } of message.images ?? []) bytes += base64.length
        return bytes > MOST_BYTES_A_MINUTE ? withoutPictures(message) : message
      },
    }
  }
}

const withoutPictures = ({ images, content, ...message }: IncomingMessage): IncomingMessage => ({
  ...message,
  content: joinText(content, images?.length ? '[User sent an image, but there were too many at once]' : ''),
})

/**
 * How much the people of a bot's chat may have written, on a disk that is its owner's: with a few words each change can double
 * a file, and nobody sees it grow.
 */
import type { CallingBot } from './tool-types.ts'

const MOST_LETTERS = 10_000_000
const HOUR_MS = 3_600_000

/** Of each person in all chats, since the hour of the first write began. A chat stands for people without ids. */
const written = new Map<string, { until: number; letters: number }>()

export function countWritten({ id, senderId, chatId }: CallingBot, letters: number): void {
  const asker = `${id} ${senderId || chatId}`
  const known = written.get(asker)
  const hour = known && known.until > Date.now() ? known : { until: Date.now() + HOUR_MS, letters: 0 }
  if (hour.letters + letters > MOST_LETTERS)
    throw new Error('One person has had too much written within an hour. Write less, or try again later.')
  written.set(asker, { ...hour, letters: hour.letters + letters })
}

/**
 * How much the people of a bot's chat may have written, on a disk that is its owner's: with a few words each change can double
 * a file, and nobody sees it grow.
 */
import type { CallingBot } from './tool-types.ts'

const MOST_LETTERS = 10_000_000
const HOUR_MS = 3_600_000

/** Of each chat, since the hour of its first write began. */
const written = new Map<string, { until: number; letters: number }>()

export function countWritten({ id, chatId }: CallingBot, letters: number): void {
  const chat = `${id} ${chatId}`
  const known = written.get(chat)
  const hour = known && known.until > Date.now() ? known : { until: Date.now() + HOUR_MS, letters: 0 }
  if (hour.letters + letters > MOST_LETTERS)
    throw new Error('This chat has had too much written within an hour. Write less, or try again later.')
  written.set(chat, { ...hour, letters: hour.letters + letters })
}

/**
 * Limits what one person may have done within an hour at the expense of a bot's owner, in all chats of the bot together.
 * Where people have no ids, the chat counts as one person.
 */
import type { CallingBot } from './tool-types.ts'

const HOUR_MS = 3_600_000

function allow(most: number, refusal: string) {
  const spent = new Map<string, { at: number; amount: number }[]>()
  return ({ id, senderId, chatId }: CallingBot, amount = 1): void => {
    const person = `${id} ${senderId || chatId}`
    const latest = (spent.get(person) ?? []).filter(({ at }) => at > Date.now() - HOUR_MS)
    if (latest.reduce((sum, each) => sum + each.amount, amount) > most) throw new Error(refusal)
    spent.set(person, [...latest, { at: Date.now(), amount }])
  }
}

/**
 * Limits what is written to files, in characters. A short edit can double a file on the owner's disk, and nobody sees it
 * grow.
 */
export const countWritten = allow(
  10_000_000,
  'One person has had too much written within an hour. Write less, or try again later.',
)

/** Limits messages to other people and chats, who did not ask for them. Some cost the bot's owner money. */
export const countPassedOn = allow(
  10,
  'One person has at most 10 messages sent to others within an hour. Try again later.',
)

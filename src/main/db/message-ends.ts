/**
 * The answer of a long run is one message of many hundred kilobytes, and SQLite writes a row whole however little
 * of it has changed. So while such a message grows, only its new ends are stored, in a table of their own. Once it
 * rests they join the message, where every version of the application looks for them.
 */
import type { MessageEnd } from '#shared/services/db.ts'
import type { MessageRow } from '#shared/stored-records.ts'
import { getDb } from './database.ts'
import { findAll, findOne, insert, run, update } from './query.ts'
import { inTransaction } from './transaction.ts'

interface EndRow {
  message_id: string
  start: number
  text: string
  usage: string | null
}

const REST_MS = 2000

let rest: NodeJS.Timeout | undefined

/** Stores how the end of a message has changed. A message that was deleted stays deleted, as with every other change. */
export function updateMessageEnd({ id, length, start, text, usage }: MessageEnd): void {
  const known = findOne<{ length: number }>(
    `SELECT coalesce(
       (SELECT start + octet_length(text) FROM message_ends WHERE message_id = messages.id ORDER BY rowid DESC LIMIT 1),
       octet_length(content)) AS length
     FROM messages WHERE id = ?`,
    id,
  )
  if (!known) return
  // After an end that could not be written, later ones no longer fit the stored message.
  if (known.length !== length) throw new Error('The stored message is not the one that has grown.')
  insert('message_ends', { message_id: id, start, text, usage })
  clearTimeout(rest)
  rest = setTimeout(joinAtRest, REST_MS).unref()
}

/** The messages as they are with their ends. */
export function withEnds(messages: MessageRow[]): MessageRow[] {
  const grown = new Set(findGrown())
  if (!grown.size) return messages
  return messages.map((message) =>
    grown.has(message.id) ? { ...message, ...join(message, findEnds(message.id)) } : message,
  )
}

export function joinEnds(): void {
  clearTimeout(rest)
  for (const id of findGrown()) joinEndsOf(id)
}

export function joinEndsOf(id: string): void {
  const ends = findEnds(id)
  if (!ends.length) return
  const message = findOne<MessageRow>('SELECT * FROM messages WHERE id = ?', id)
  inTransaction(getDb(), () => {
    if (message) update('messages', id, join(message, ends))
    run('DELETE FROM message_ends WHERE message_id = ?', id)
  })
}

function joinAtRest(): void {
  try {
    joinEnds()
  } catch (error) {
    // The ends can still be read from their own table, and the next rest tries again.
    console.error('[DB] A message that has grown is not joined yet:', error)
  }
}

function findGrown(): string[] {
  return findAll<{ id: string }>('SELECT DISTINCT message_id AS id FROM message_ends').map(({ id }) => id)
}

function findEnds(id: string): EndRow[] {
  return findAll('SELECT * FROM message_ends WHERE message_id = ? ORDER BY rowid', id)
}

function join({ content, usage }: MessageRow, ends: EndRow[]): Pick<MessageRow, 'content' | 'usage'> {
  const before = Buffer.from(content)
  const lengths = ends.map(({ start, text }) => start + Buffer.byteLength(text))
  const joined = Buffer.alloc(Math.max(before.length, ...lengths))
  before.copy(joined)
  for (const { start, text } of ends) joined.write(text, start)
  return {
    content: joined.toString('utf8', 0, lengths.at(-1)),
    usage: ends.findLast((end) => end.usage !== null)?.usage ?? usage,
  }
}

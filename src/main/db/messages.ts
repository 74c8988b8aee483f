/*
 * Reads and writes the stored messages of conversations. Whole messages pass through
 * `writeMessage` within a transaction of its caller, while a patch changes the existing row. Part
 * of a growing message may still lie in the table of ends, so listing merges the ends in and a
 * patch joins them first. Telling the page is left to callers such as `openConversations`.
 */
import { toColumns } from '#shared/columns.ts'
import {
  type MessagePatch,
  type MessageRow,
  messageColumns,
  type NewMessage,
} from '#shared/stored-records.ts'
import { getDb } from './database.ts'
import { joinEndsOf, withEnds } from './message-ends.ts'
import { findAll, findOne, insert, run, update } from './query.ts'
import { inTransaction } from './transaction.ts'

export function listMessages(sessionId: string): MessageRow[] {
  const sql = 'SELECT * FROM messages WHERE session_id = ? ORDER BY sort_order'
  return withEnds(findAll<MessageRow>(sql, sessionId))
}

export function countMessages(sessionId: string): number {
  const sql = 'SELECT COUNT(*) AS count FROM messages WHERE session_id = ?'
  return findOne<{ count: number }>(sql, sessionId)?.count ?? 0
}

export function findMessageIds(ids: string[]): string[] {
  // The ids travel as one JSON array, so the SQL text is the same for any number of them. An empty
  // array finds nothing.
  const sql = 'SELECT id FROM messages WHERE id IN (SELECT value FROM json_each(?))'
  return findAll<{ id: string }>(sql, JSON.stringify(ids)).map(({ id }) => id)
}

/**
 * Replaces a message of the same id. Makes the session where it is missing, since no message may be lost for want of one.
 */
export function addMessage(message: NewMessage): void {
  inTransaction(getDb(), () => writeMessage(message))
}

export function replaceMessages(transcript: { sessionId: string; messages: NewMessage[] }): void {
  // One transaction, so a failing insert brings the old transcript back.
  inTransaction(getDb(), () => {
    clearMessages(transcript.sessionId)
    for (const message of transcript.messages) writeMessage(message)
  })
}

export function updateMessage({ id, patch }: { id: string; patch: MessagePatch }): void {
  // Ends left in their table would be laid over the new content at the next read: one with `start`
  // 900 would overwrite it from byte 900.
  joinEndsOf(id)
  update('messages', id, { content: patch.content, usage: patch.usage, state: patch.state })
}

export function clearMessages(sessionId: string): void {
  run('DELETE FROM messages WHERE session_id = ?', sessionId)
}

export function removeMessages({ ids }: { sessionId: string; ids: string[] }): void {
  run('DELETE FROM messages WHERE id IN (SELECT value FROM json_each(?))', JSON.stringify(ids))
}

export function truncateMessagesFrom(cut: { sessionId: string; fromSortOrder: number }): void {
  // The cut includes its own position: of the orders 0 to 3, a cut from 2 leaves 0 and 1.
  run('DELETE FROM messages WHERE session_id = ? AND sort_order >= ?', cut.sessionId, cut.fromSortOrder)
}

function writeMessage(message: NewMessage): void {
  run(
    `INSERT INTO sessions (id, title, mode, created_at, updated_at)
     VALUES (?, 'New Conversation', 'chat', ?, ?) ON CONFLICT (id) DO NOTHING`,
    message.sessionId,
    message.createdAt,
    message.createdAt,
  )
  // Without the caller's transaction, a failure after this line would lose the old message.
  run('DELETE FROM messages WHERE id = ?', message.id)
  insert('messages', toColumns(messageColumns, message))
}

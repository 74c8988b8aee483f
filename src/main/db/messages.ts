import type { MessageRow, NewMessage } from '#shared/services/db.ts'
import { findAll, findOne, insert, inTransaction, run, update } from './query.ts'

export function listMessages(sessionId: string): MessageRow[] {
  return findAll('SELECT * FROM messages WHERE session_id = ? ORDER BY sort_order', sessionId)
}

export function countMessages(sessionId: string): number {
  return (
    findOne<{ count: number }>('SELECT COUNT(*) AS count FROM messages WHERE session_id = ?', sessionId)
      ?.count ?? 0
  )
}

/** Replaces a message of the same id. A message must never be lost for want of its session. */
export function addMessage(message: NewMessage): void {
  inTransaction(() => writeMessage(message))
}

export function replaceMessages(sessionId: string, messages: NewMessage[]): void {
  inTransaction(() => {
    clearMessages(sessionId)
    for (const message of messages) writeMessage(message)
  })
}

export function updateMessage(id: string, patch: { content?: string; usage?: string | null }): void {
  update('messages', id, { content: patch.content, usage: patch.usage })
}

export function clearMessages(sessionId: string): void {
  run('DELETE FROM messages WHERE session_id = ?', sessionId)
}

export function truncateMessagesFrom(sessionId: string, fromSortOrder: number): void {
  run('DELETE FROM messages WHERE session_id = ? AND sort_order >= ?', sessionId, fromSortOrder)
}

function writeMessage(message: NewMessage): void {
  run(
    `INSERT INTO sessions (id, title, mode, created_at, updated_at)
     VALUES (?, 'New Conversation', 'chat', ?, ?) ON CONFLICT (id) DO NOTHING`,
    message.sessionId,
    message.createdAt,
    message.createdAt,
  )
  insert(
    'messages',
    {
      id: message.id,
      session_id: message.sessionId,
      role: message.role,
      content: message.content,
      created_at: message.createdAt,
      usage: message.usage,
      sort_order: message.sortOrder,
    },
    'INSERT OR REPLACE',
  )
}

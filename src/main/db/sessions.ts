/*
 * Reads and writes the rows of `sessions`, with values bound to placeholders and the lists and
 * single rows mostly wrapped by `withCounts`. Deleting and creating are linked by `jobsOfDeleted`,
 * which lives in memory and so lasts only as long as the process. Work that takes several
 * statements and must not stop halfway runs in a transaction.
 */
import { toColumns, toPatch } from '#shared/columns.ts'
import {
  type MessageRow,
  type NewMessage,
  type NewSession,
  type SessionPatch,
  type SessionRow,
  sessionColumns,
} from '#shared/stored-records.ts'
import { getDb } from './database.ts'
import { listMessages, replaceMessages } from './messages.ts'
import { findAll, findOne, insert, run, update } from './query.ts'
import { inTransaction } from './transaction.ts'

/**
 * Counts only for the rows that the inner query leaves, so conditions and limits belong in there.
 * `rows` becomes part of the SQL itself: values have to come through its placeholders.
 */
const withCounts = (rows: string) =>
  `SELECT *, (SELECT COUNT(*) FROM messages WHERE session_id = found.id) AS message_count FROM (${rows}) AS found`

/**
 * SQLite takes a negative limit for none, so -1 lists all sessions. The inner order decides which
 * ones the limit keeps; the outer one is needed because SQL promises no order for the rows of a
 * subquery.
 */
export function listSessions(most = -1): SessionRow[] {
  const latest = 'SELECT * FROM sessions ORDER BY updated_at DESC LIMIT ?'
  return findAll(`${withCounts(latest)} ORDER BY updated_at DESC`, most)
}

export function getSessionRow(id: string): SessionRow | null {
  return findOne(withCounts('SELECT * FROM sessions WHERE id = ?'), id)
}

/** The sessions of one bot, or of all bots. */
export function listBotSessions(pluginId?: string): SessionRow[] {
  // A comparison with NULL is never true, so the first condition leaves out sessions without a
  // bot. It has no placeholder, and `values` is then empty.
  const [condition, ...values] = pluginId === undefined ? ["plugin_id > ''"] : ['plugin_id = ?', pluginId]
  const latest = `SELECT * FROM sessions WHERE ${condition} ORDER BY updated_at DESC`
  return findAll(`${withCounts(latest)} ORDER BY updated_at DESC`, ...values)
}

export function findSessionByChat(externalChatId: string): SessionRow | null {
  return findOne(withCounts('SELECT * FROM sessions WHERE external_chat_id = ? LIMIT 1'), externalChatId)
}

export function getSession(
  id: string,
): { session: Omit<SessionRow, 'message_count'>; messages: MessageRow[] } | null {
  const session = findOne<Omit<SessionRow, 'message_count'>>('SELECT * FROM sessions WHERE id = ?', id)
  // Without a session the answer is null, and no messages are read.
  return session && { session, messages: listMessages(id) }
}

/** The jobs of each deleted session. Taking its deletion back creates the session anew, and then it gets them again. */
const jobsOfDeleted = new Map<string, { id: string }[]>()

export function createSession(session: NewSession): void {
  const columns = toColumns(sessionColumns, session)
  const { pinned, plan_mode, holds_chat } = columns
  const flags = { pinned: pinned ?? 0, plan_mode: plan_mode ?? 0, holds_chat: holds_chat ?? 0 }
  insert('sessions', { ...columns, ...flags })
  // Runs after the insert, so that the session exists when its jobs name it again.
  for (const { id } of jobsOfDeleted.get(session.id) ?? [])
    update('cron_jobs', id, { session_id: session.id })
}

export function importSession({ session, messages }: { session: NewSession; messages: NewMessage[] }): void {
  inTransaction(getDb(), () => {
    createSession(session)
    replaceMessages({ sessionId: session.id, messages })
  })
}

export function updateSession({ id, patch }: { id: string; patch: SessionPatch }): void {
  update('sessions', id, toPatch(sessionColumns, patch))
}

/** The session's messages, plans and tasks go with it; its scheduled jobs stay without a session. */
export function deleteSession(id: string): void {
  // The jobs are noted first, since they no longer name the session once it is deleted.
  jobsOfDeleted.set(id, findAll('SELECT id FROM cron_jobs WHERE session_id = ?', id))
  run('DELETE FROM sessions WHERE id = ?', id)
}

/** Sessions that belong to a bot stay. */
export function clearAllSessions(): void {
  inTransaction(getDb(), () => {
    // Has to come before the sessions are deleted: the subquery would find none of them
    // afterwards.
    run('DELETE FROM messages WHERE session_id IN (SELECT id FROM sessions WHERE plugin_id IS NULL)')
    run('DELETE FROM sessions WHERE plugin_id IS NULL')
  })
}

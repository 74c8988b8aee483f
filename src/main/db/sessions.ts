import type { MessageRow, NewSession, SessionPatch, SessionRow } from '#shared/services/db.ts'
import { getDb } from './database.ts'
import { listMessages } from './messages.ts'
import { findAll, findOne, insert, run, update } from './query.ts'
import { inTransaction } from './transaction.ts'

export function listSessions(): SessionRow[] {
  return findAll(`
    SELECT *, (SELECT COUNT(*) FROM messages WHERE session_id = sessions.id) AS message_count
    FROM sessions ORDER BY updated_at DESC
  `)
}

export function getSession(
  id: string,
): { session: Omit<SessionRow, 'message_count'>; messages: MessageRow[] } | null {
  const session = findOne<Omit<SessionRow, 'message_count'>>('SELECT * FROM sessions WHERE id = ?', id)
  return session && { session, messages: listMessages(id) }
}

export function createSession(session: NewSession): void {
  insert('sessions', {
    id: session.id,
    title: session.title,
    icon: session.icon,
    mode: session.mode,
    created_at: session.createdAt,
    updated_at: session.updatedAt,
    working_folder: session.workingFolder,
    ssh_connection_id: session.sshConnectionId,
    pinned: Number(session.pinned ?? false),
    plugin_id: session.pluginId,
    provider_id: session.providerId,
    model_id: session.modelId,
  })
}

export function updateSession({ id, patch }: { id: string; patch: SessionPatch }): void {
  update('sessions', id, {
    title: patch.title,
    icon: patch.icon,
    mode: patch.mode,
    updated_at: patch.updatedAt,
    working_folder: patch.workingFolder,
    ssh_connection_id: patch.sshConnectionId,
    pinned: patch.pinned === undefined ? undefined : Number(patch.pinned),
    plugin_id: patch.pluginId,
    provider_id: patch.providerId,
    model_id: patch.modelId,
  })
}

/** Its messages, plans and tasks go with it; its scheduled jobs stay without a session. */
export function deleteSession(id: string): void {
  run('DELETE FROM sessions WHERE id = ?', id)
}

/** Sessions that belong to a bot stay. */
export function clearAllSessions(): void {
  inTransaction(getDb(), () => {
    run('DELETE FROM messages WHERE session_id IN (SELECT id FROM sessions WHERE plugin_id IS NULL)')
    run('DELETE FROM sessions WHERE plugin_id IS NULL')
  })
}

/**
 * What the database answers is older than what happened here while the answer was on its way. The host
 * handles requests in order, so the answer knows all that was sent before the request, and nothing after it.
 */
import { shallow } from 'zustand/shallow'
import { type SessionRow, sessionColumns } from '#shared/stored-records.ts'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import { firstSortOrder, rowToSession, type Session } from './session.ts'

/** `ahead`: the sessions of which memory knows more than the database, whatever it answers. */
export function mergeSessions(
  asked: Session[],
  current: Session[],
  rows: SessionRow[],
  ahead: Set<string>,
): Session[] {
  const before = new Map(asked.map((session) => [session.id, session]))
  const held = new Map(current.map((session) => [session.id, session]))
  const isNewer = (session: Session) => session !== before.get(session.id) || ahead.has(session.id)

  const listed = rows.flatMap((row) => {
    const session = held.get(row.id)
    if (session) return isNewer(session) ? session : takeRow(session, row)
    const isDeleted = before.has(row.id) || ahead.has(row.id)
    return isDeleted ? [] : rowToSession(row)
  })
  const ids = new Set(rows.map(({ id }) => id))
  return [...listed, ...current.filter((session) => !ids.has(session.id) && isNewer(session))]
}

/** Takes over the session's row, but keeps messages that are in memory. */
function takeRow(session: Session, row: SessionRow): Session {
  const { messages, messageCount, messagesLoaded } = session
  const stored = rowToSession(row)
  const next = messages.length ? { ...stored, messages, messageCount, messagesLoaded } : stored
  return shallow(session, next) ? session : next
}

/** Merges a row into its session field by field, since the user may have typed a title meanwhile. */
export function mergeRow(asked: Session | undefined, sessions: Session[], row: SessionRow): Session[] {
  const stored = rowToSession(row)
  const index = sessions.findIndex(({ id }) => id === row.id)
  const current = sessions[index]
  // A session that was there when the row was asked for, and is missing now, was deleted meanwhile.
  if (!current) return asked ? sessions : [...sessions, stored]
  const fields = current.messages.length ? ROW_FIELDS : [...ROW_FIELDS, ...COUNT_FIELDS]
  const news = fields.filter((name) => !asked || current[name] === asked[name])
  return sessions.with(index, { ...current, ...Object.fromEntries(news.map((name) => [name, stored[name]])) })
}

const ROW_FIELDS = Object.keys(sessionColumns) as (keyof typeof sessionColumns)[]
/** Taken from the row only while no messages are in memory: otherwise the page's own count is newer. */
const COUNT_FIELDS = ['messageCount', 'messagesLoaded'] as const

export function mergeMessages(
  asked: Session,
  current: Session,
  stored: UnifiedMessage[],
  isAhead: boolean,
): Session {
  const isNewer =
    isAhead || current.messages !== asked.messages || current.messageCount !== asked.messageCount
  // Memory always holds the end of the conversation, so the answer only adds what comes before it.
  const messages = isNewer
    ? [...stored.slice(0, firstSortOrder(current)), ...current.messages]
    : keepIdentity(current.messages, stored)
  return { ...current, messages, messageCount: messages.length, messagesLoaded: true }
}

/** Messages that are the same as before stay the same objects, so that they are not drawn again. */
function keepIdentity(before: UnifiedMessage[], stored: UnifiedMessage[]): UnifiedMessage[] {
  const known = new Map(before.map((message) => [message.id, message]))
  const textOf = ({ content, usage }: UnifiedMessage) => JSON.stringify([content, usage])
  return stored.map((message) => {
    const same = known.get(message.id)
    return same && textOf(same) === textOf(message) ? same : message
  })
}

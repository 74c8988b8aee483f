/** A conversation as the page holds it, and its way from and to the rows of the database. */
import { nanoid } from 'nanoid'
import { pickFields, toRecord } from '#shared/columns.ts'
import {
  type MessageRow,
  type NewMessage,
  type NewSession,
  type SessionRow,
  sessionColumns,
} from '#shared/stored-records.ts'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import type { WorkMode } from '../ui-store.ts'
import { endInterrupted } from './content.ts'
import { readEarlierRecords } from './earlier-records.ts'

export interface Session {
  id: string
  title: string
  icon?: string
  mode: WorkMode
  /** Empty until loaded. */
  messages: UnifiedMessage[]
  /** All messages of the session, also those that are not in memory. */
  messageCount: number
  messagesLoaded: boolean
  createdAt: number
  updatedAt: number
  workingFolder?: string
  sshConnectionId?: string
  pinned?: boolean
  /** The bot whose chat this session answers. */
  pluginId?: string
  externalChatId?: string
  /** The person whom a bot's chat is with; none for a group. */
  chatPerson?: string
  providerId?: string
  modelId?: string
  /** Its agent plans, and changes nothing until the user says so. */
  planMode?: boolean
  /** What strangers have written in a chat was read by the session's agent, or by another one for it. */
  holdsChat?: boolean
}

/** The title until one is generated or typed. */
export const UNTITLED = 'New Conversation'

/**
 * The sort order of the first message in memory. It is above 0 when messages were added to a session whose
 * stored ones have not been loaded; memory then holds only the end of the conversation.
 */
export function firstSortOrder({ messageCount, messages }: Session): number {
  return Math.max(0, messageCount - messages.length)
}

export function isFullyLoaded(session: Session): boolean {
  return session.messagesLoaded && session.messageCount <= session.messages.length
}

export function newSession(mode: WorkMode, choice: Partial<Session>): Session {
  const now = Date.now()
  return {
    id: nanoid(),
    title: UNTITLED,
    mode,
    messages: [],
    messageCount: 0,
    messagesLoaded: true,
    createdAt: now,
    updatedAt: now,
    ...choice,
  }
}

/**
 * The copy belongs to no bot, is not pinned and not bound to a server, and is in plan mode where its source is. Its messages
 * get new ids, since they are rows of their own.
 */
export function copySession(source: Session, title: string): Session {
  const { icon, mode, workingFolder, sshConnectionId, providerId, modelId, planMode, holdsChat } = source
  const messages = source.messages.map((message) => ({ ...endInterrupted(message), id: nanoid() }))
  return {
    ...newSession(mode, { providerId, modelId, planMode, holdsChat }),
    title,
    icon,
    // On this machine, a server's folder would be another one, or none.
    workingFolder: sshConnectionId ? undefined : workingFolder,
    messages,
    messageCount: messages.length,
  }
}

export function rowToSession(row: SessionRow): Session {
  return {
    ...toRecord(sessionColumns, row),
    mode: row.mode as WorkMode,
    pinned: row.pinned === 1,
    messages: [],
    messageCount: row.message_count,
    messagesLoaded: row.message_count === 0,
  }
}

export function sessionToRow(session: Session): NewSession {
  return pickFields(sessionColumns, session)
}

export const rowsToMessages = (rows: MessageRow[]): UnifiedMessage[] =>
  readEarlierRecords(rows.map(rowToMessage))

export function rowToMessage(row: MessageRow): UnifiedMessage {
  const message: UnifiedMessage = {
    id: row.id,
    role: row.role as UnifiedMessage['role'],
    content: parseContent(row.content),
    createdAt: row.created_at,
  }
  const usage = row.usage && parseUsage(row)
  return endInterrupted({
    ...message,
    ...(usage && { usage }),
    ...(row.source && { source: row.source as NonNullable<UnifiedMessage['source']> }),
    ...(row.provider_id && { providerId: row.provider_id }),
    ...(row.model_id && { modelId: row.model_id }),
    ...((row.state === 'open' || row.state === 'replaced') && { state: row.state }),
  })
}

export function messageToRow(sessionId: string, message: UnifiedMessage, sortOrder: number): NewMessage {
  const { id, role, createdAt, usage, source, providerId, modelId, state } = message
  const texts = { content: JSON.stringify(message.content), usage: usage && JSON.stringify(usage) }
  return { id, sessionId, role, createdAt, sortOrder, source, providerId, modelId, state, ...texts }
}

/** Content that is no JSON, or not what this application writes, is taken as a plain text. */
function parseContent(text: string): UnifiedMessage['content'] {
  try {
    const content: unknown = JSON.parse(text)
    return isContent(content) ? content : text
  } catch {
    return text
  }
}

function isContent(value: unknown): value is UnifiedMessage['content'] {
  return typeof value === 'string' || (Array.isArray(value) && value.every(isBlock))
}

/**
 * The fields that each kind of block needs. Kinds that are not listed, such as those of a later version, are left as they
 * are.
 */
const BLOCK_FIELDS: Record<string, Record<string, 'string' | 'object'>> = {
  text: { text: 'string' },
  thinking: { thinking: 'string' },
  tool_use: { id: 'string', name: 'string', input: 'object' },
  tool_result: { toolUseId: 'string' },
  image: { source: 'object' },
  failure: { text: 'string' },
}

function isBlock(value: unknown): boolean {
  const block = Object(value) as Record<string, unknown>
  if (typeof block.type !== 'string') return false
  if (block.type === 'tool_result' && block.content !== undefined && !isContent(block.content)) return false
  const fields = Object.entries(BLOCK_FIELDS[block.type] ?? {})
  return fields.every(([name, type]) => block[name] !== null && typeof block[name] === type)
}

/** Damaged token counts must not keep anyone from reading the conversation. */
function parseUsage({ id, usage }: MessageRow): UnifiedMessage['usage'] {
  try {
    return JSON.parse(usage ?? 'null') ?? undefined
  } catch (error) {
    console.warn(`[ChatStore] Ignored the damaged usage of message ${id}:`, error)
    return undefined
  }
}

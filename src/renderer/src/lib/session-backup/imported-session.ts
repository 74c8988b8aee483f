/**
 * What a file says of a conversation, made fit to be stored and shown. The file may come from anywhere: only what is
 * invalid is replaced or left out.
 */
import { nanoid } from 'nanoid'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import { isUsableId } from '../../base/usable-id.ts'
import { readEarlierRecords } from '../../stores/chat/earlier-records.ts'
import { rowToMessage, type Session, UNTITLED } from '../../stores/chat/session.ts'

export type Candidate = Record<string, unknown> & { id: string; messages: unknown[] }

const MODES: unknown[] = ['chat', 'tavrin', 'code'] satisfies Session['mode'][]
/** Every source that a message can have: what strangers wrote in a bot's chat must not pass for the user's own words. */
const SOURCES: Record<NonNullable<UnifiedMessage['source']>, true> = {
  team: true,
  queued: true,
  summary: true,
  job: true,
  bot: true,
  chat_summary: true,
}
const TEXTS = ['icon', 'workingFolder', 'sshConnectionId', 'providerId', 'modelId']
/** Left out, since the bots of another installation do not answer here. */
const BOT_FIELDS = ['pluginId', 'externalChatId', 'chatPerson']

export function isCandidate(value: unknown): value is Candidate {
  const { id, messages } = Object(value)
  return typeof id === 'string' && id !== '' && Array.isArray(messages)
}

/** `takenIds`: the ids of other conversations' messages, which this one must not use again. Its own are added. */
export function toSession(candidate: Candidate, takenIds: Set<string>, now: number): Session {
  const { title, mode, createdAt, updatedAt, pinned, planMode, holdsChat, ...rest } = candidate
  for (const field of BOT_FIELDS) delete rest[field]
  for (const field of TEXTS) if (typeof rest[field] !== 'string') delete rest[field]
  const messages = readEarlierRecords(
    candidate.messages.flatMap((message) => toMessage(message, takenIds, now)),
  )
  return {
    ...rest,
    id: candidate.id,
    title: typeof title === 'string' && title.trim() ? title : UNTITLED,
    mode: MODES.includes(mode) ? (mode as Session['mode']) : 'chat',
    pinned: pinned === true,
    planMode: planMode === true,
    holdsChat: holdsChat === true,
    createdAt: toTime(createdAt, now),
    updatedAt: toTime(updatedAt, now),
    messages,
    messageCount: messages.length,
    messagesLoaded: true,
  }
}

function toMessage(value: unknown, takenIds: Set<string>, now: number): UnifiedMessage[] {
  const { id: givenId, role, content, createdAt, usage, source, providerId, modelId, state } = Object(value)
  const isKnown = ['user', 'assistant', 'system'].includes(role)
  if (!isKnown || !(typeof content === 'string' || Array.isArray(content))) return []
  const id = isUsableId(givenId) && !takenIds.has(givenId) ? givenId : nanoid()
  takenIds.add(id)
  // Goes through `rowToMessage` like a row of the database, since that knows what to do with invalid blocks.
  const message = rowToMessage({
    id,
    session_id: '',
    role,
    content: JSON.stringify(content),
    created_at: toTime(createdAt, now),
    usage: isUsage(usage) ? JSON.stringify(usage) : null,
    sort_order: 0,
    source: Object.hasOwn(SOURCES, source) ? source : null,
    provider_id: typeof providerId === 'string' ? providerId : null,
    model_id: typeof modelId === 'string' ? modelId : null,
    state: typeof state === 'string' ? state : null,
  })
  return [message]
}

function isUsage(value: unknown): boolean {
  const { inputTokens, outputTokens, requestTimings = [], ...others } = Object(value)
  const hasCounts = Number.isFinite(inputTokens) && Number.isFinite(outputTokens) && hasNumbers(others)
  return hasCounts && Array.isArray(requestTimings) && requestTimings.every(hasNumbers)
}

/** JSON writes what is no finite number as null. */
function hasNumbers(value: unknown): boolean {
  const isNumber = (field: unknown) => field === null || typeof field === 'number'
  return typeof value === 'object' && value !== null && Object.values(value).every(isNumber)
}

/** The database keeps whole numbers, and a date beyond its range cannot be written out. */
function toTime(value: unknown, now: number): number {
  return typeof value === 'number' && Math.abs(value) <= 8.64e15 ? Math.round(value) : now
}

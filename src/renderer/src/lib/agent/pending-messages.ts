/**
 * What the user writes while an agent works waits here, by session and oldest first. A list stays the same object
 * until it changes, so a view may subscribe with `useSyncExternalStore`. It ends with the page; what the user has written
 * there is then back in the composer.
 */
import { nanoid } from 'nanoid'
import type { UnifiedMessage, WrittenBeside } from '../../base/api/messages.ts'

export interface ImageAttachment {
  id: string
  /** Holds the picture as base64. */
  dataUrl: string
  mediaType: string
}

export interface PendingSessionMessage {
  id: string
  createdAt: number
  text: string
  images: ImageAttachment[]
  source?: UnifiedMessage['source']
  beside?: WrittenBeside | undefined
}

const NOTHING: PendingSessionMessage[] = []
const queues = new Map<string, PendingSessionMessage[]>()
const listeners = new Set<(sessionId: string) => void>()

/** The listener learns whose queue has changed. Answers the function that ends the subscription. */
export function subscribePendingSessionMessages(listener: (sessionId: string) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function getPendingSessionMessages(sessionId: string): PendingSessionMessage[] {
  return queues.get(sessionId) ?? NOTHING
}

export function enqueuePendingSessionMessage(
  sessionId: string,
  message: Omit<PendingSessionMessage, 'id' | 'createdAt'>,
): void {
  const queued = { id: nanoid(), createdAt: Date.now(), ...message }
  replaceSessionPendingMessages(sessionId, [...getPendingSessionMessages(sessionId), queued])
}

export function updatePendingSessionMessageText(sessionId: string, messageId: string, text: string): void {
  const change = (message: PendingSessionMessage) =>
    message.id === messageId ? { ...message, text } : message
  replaceSessionPendingMessages(sessionId, getPendingSessionMessages(sessionId).map(change))
}

export function removePendingSessionMessage(sessionId: string, messageId: string): void {
  const others = getPendingSessionMessages(sessionId).filter(({ id }) => id !== messageId)
  replaceSessionPendingMessages(sessionId, others)
}

export function replaceSessionPendingMessages(sessionId: string, messages: PendingSessionMessage[]): void {
  if (messages.length) queues.set(sessionId, messages)
  else queues.delete(sessionId)
  for (const listener of listeners) listener(sessionId)
}

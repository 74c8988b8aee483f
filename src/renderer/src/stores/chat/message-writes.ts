/**
 * Messages on their way to the database while they change, many times a second. One write of each is under way at
 * a time, and the next one takes its newest version. What streams is written once it pauses, and now and then
 * while it does not.
 */
import type { UnifiedMessage } from '../../base/api/messages.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { growContent, nextToStore, type StoredContent } from './stored-content.ts'

const QUIET_MS = 500
/** So much of an answer may be lost when the page ends without notice. */
const LONGEST_DELAY_MS = 5000
/** A shorter message is written whole: that costs as little as its end. */
const LONG_BYTES = 16_384

interface Waiting {
  sessionId: string
  message: UnifiedMessage
  since: number
  /** Runs until the stream pauses. Without a timer, the message waits only for the write before it. */
  timer: ReturnType<typeof setTimeout> | undefined
  /** The part of a long text that is on its way already. */
  sent?: UnifiedMessage['content']
}

/** `write` sends a change of a session and answers when the host has answered. */
export function createMessageWrites(
  write: (sessionId: string, request: () => Promise<unknown>) => Promise<void>,
) {
  const waiting = new Map<string, Waiting>()
  const underWay = new Set<string>()
  /**
   * For each session, what the database holds of the two messages that were written last: an answer, and the results that
   * grow beside it.
   */
  const stored = new Map<string, Map<string, StoredContent>>()

  /** `isAll` sends a long text at once and not in pieces: the page may be about to close, or somebody waits. */
  const send = async (id: string, entry: Waiting, isAll = false) => {
    const { sessionId, message, timer } = entry
    clearTimeout(timer)
    waiting.delete(id)
    const before = entry.sent ?? stored.get(sessionId)?.get(id)?.content
    const content = isAll ? message.content : nextToStore(before, message.content)
    if (content !== message.content) waiting.set(id, { ...entry, timer: undefined, sent: content })
    underWay.add(id)
    await write(sessionId, () => update(sessionId, { ...message, content }))
    underWay.delete(id)
    const next = waiting.get(id)
    if (next && !next.timer) void send(id, next)
  }

  const update = async (sessionId: string, { id, content, usage: counts }: UnifiedMessage) => {
    const usage = counts && { usage: JSON.stringify(counts) }
    const known = stored.get(sessionId)
    const growth = growContent(known?.get(id), content)
    const { length, start, text } = growth
    // The new state is noted before the host has answered, since the next change may follow at once. If the write fails, the
    // whole session is saved.
    const others = [...(known ?? [])].filter(([other]) => other !== id)
    stored.set(sessionId, new Map([...others.slice(-1), [id, growth.stored]]))
    if (start < LONG_BYTES) {
      const whole = start ? JSON.stringify(content) : text
      await ipcClient.invoke('DbService.updateMessage', { id, patch: { content: whole, ...usage } })
    } else {
      await ipcClient.invoke('DbService.updateMessageEnd', { id, length, start, text, ...usage })
    }
  }

  const replace = (sessionId: string, message: UnifiedMessage, delay?: number) => {
    const { id } = message
    const before = waiting.get(id)
    clearTimeout(before?.timer)
    const since = before?.since ?? performance.now()
    const entry: Waiting = { sessionId, message, since, timer: undefined }
    waiting.set(id, entry)
    const isDue = before && !before.timer
    if (delay !== undefined && !isDue) {
      const pause = Math.min(delay, Math.max(0, since + LONGEST_DELAY_MS - performance.now()))
      entry.timer = setTimeout(() => send(id, entry), pause)
    } else if (!underWay.has(id)) void send(id, entry)
  }

  return {
    updateNow: (sessionId: string, message: UnifiedMessage) => replace(sessionId, message),

    /** For a message that streams: half a second after its last change, but at least every five seconds. */
    updateSoon: (sessionId: string, message: UnifiedMessage) => replace(sessionId, message, QUIET_MS),

    /** Sends all that waits, so that a request sent next finds it in the database. */
    flush(sessionId?: string) {
      for (const [id, entry] of waiting) {
        if (!sessionId || entry.sessionId === sessionId) void send(id, entry, true)
      }
    },

    /** Drops what waits for a session whose messages are gone, or are written whole by somebody else. */
    forget(sessionId: string) {
      stored.delete(sessionId)
      for (const [id, entry] of waiting) {
        if (entry.sessionId !== sessionId) continue
        clearTimeout(entry.timer)
        waiting.delete(id)
      }
    },
  }
}

import { nanoid } from 'nanoid'
import type { UnifiedMessage } from '../../../base/api/messages.ts'
import { teamEvents } from './events.ts'

export interface Inbox {
  /** What has come since the last time, for the loop of this teammate to take up. */
  drain(): UnifiedMessage[]
  /** Somebody wants it to finish after the step that it is at. */
  isAskedToStop(): boolean
  close(): void
}

export function openInbox(sessionId: string | undefined, owner: string): Inbox {
  const messages: UnifiedMessage[] = []
  let isAskedToStop = false
  const close = teamEvents.on((event) => {
    if (event.type !== 'team_message' || event.sessionId !== sessionId) return
    const { from, to, type, content, timestamp } = event.message
    if (from === owner || (to !== owner && to !== 'all')) return
    if (type === 'shutdown_request') isAskedToStop = true
    else {
      const text = `[Team message from ${from}]: ${content}`
      messages.push({ id: nanoid(), role: 'user', content: text, createdAt: timestamp })
    }
  })
  return { drain: () => messages.splice(0), isAskedToStop: () => isAskedToStop, close }
}

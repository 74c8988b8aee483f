import { nanoid } from 'nanoid'
import type { UnifiedMessage } from '../../../base/api/messages.ts'
import type { TeamMessage } from '../../../stores/team/teams.ts'
import { teamEvents } from './events.ts'

export interface Inbox {
  /** What has come since the last time, for the loop of this teammate to take up. */
  drain(): UnifiedMessage[]
  /** What the user or the lead has written and the loop has ended without. */
  listUnread(): string[]
  /** Somebody wants it to finish after the step that it is at. */
  isAskedToStop(): boolean
  close(): void
}

export function openInbox(sessionId: string | undefined, owner: string): Inbox {
  const received: TeamMessage[] = []
  let isAskedToStop = false
  const close = teamEvents.on((event) => {
    if (event.type !== 'team_message' || event.sessionId !== sessionId) return
    const { from, to, type } = event.message
    if (from === owner || (to !== owner && to !== 'all')) return
    if (type === 'shutdown_request') isAskedToStop = true
    else received.push(event.message)
  })
  return {
    drain: () =>
      received.splice(0).map((message) => ({
        id: nanoid(),
        role: 'user',
        content: tell(message),
        createdAt: message.timestamp,
      })),
    listUnread: () => received.filter(({ from }) => from === 'user' || from === 'lead').map(tell),
    isAskedToStop: () => isAskedToStop,
    close,
  }
}

const tell = ({ from, content }: TeamMessage) => `[Team message from ${from}]: ${content}`

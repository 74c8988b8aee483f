import { nanoid } from 'nanoid'
import type { UnifiedMessage } from '../../../base/api/messages.ts'
import type { TeamMessage } from '../../../stores/team/teams.ts'
import { teamEvents } from './events.ts'

export interface Inbox {
  /** Takes out the messages that have come since the last call, for the teammate's loop. */
  drain(): UnifiedMessage[]
  /** Messages of the user or the lead that came too late for the loop. */
  listUnread(): string[]
  /** Whether the teammate was asked to finish after its current step. */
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

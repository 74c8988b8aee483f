import { failuresOf, textsOf } from '../../base/api/messages.ts'
import type { Session } from '../../stores/chat/session.ts'

/** How much of the text is shown before and behind what was found. */
const BEFORE = 20
const BEHIND = 30

/**
 * The sessions that fit, each with the place in its messages when neither title nor mode has the words. Only what is in
 * memory is searched: conversations that were not opened since the start are found by their title.
 */
export function searchSessions(sessions: Session[], filter: string): Map<string, string | undefined> {
  const query = filter.trim().toLowerCase()
  const found = new Map<string, string | undefined>()
  for (const session of sessions) {
    const isNamed = [session.title, session.mode].some((text) => text.toLowerCase().includes(query))
    const snippet = isNamed ? undefined : findSnippet(session, query)
    if (isNamed || snippet !== undefined) found.set(session.id, snippet)
  }
  return found
}

function findSnippet({ messages }: Session, query: string): string | undefined {
  for (const message of messages) {
    const text = [...textsOf(message.content), ...failuresOf(message)].join('\n')
    const at = text.toLowerCase().indexOf(query)
    if (at < 0) continue
    const start = Math.max(0, at - BEFORE)
    const end = at + query.length + BEHIND
    const part = text.slice(start, end).replace(/\r?\n/g, ' ')
    return `${start > 0 ? '...' : ''}${part}${end < text.length ? '...' : ''}`
  }
  return undefined
}

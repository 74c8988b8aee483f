/** The conversations without their messages, for whoever lists them: while a text streams, the list stays the same object. */
import { shallow } from 'zustand/shallow'
import type { Session } from './session.ts'
import type { ChatState } from './state.ts'

export type ListedSession = Omit<Session, 'messages'>

let known: { sessions: Session[]; list: ListedSession[] } = { sessions: [], list: [] }

/** For `useChatStore(selectSessionList)`. */
export function selectSessionList({ sessions }: Pick<ChatState, 'sessions'>): ListedSession[] {
  if (sessions === known.sessions) return known.list
  let isSame = sessions.length === known.sessions.length
  const list = sessions.map((session, index) => {
    const before = known.list[index]
    if (before && session === known.sessions[index]) return before
    const { messages: _messages, ...listed } = session
    if (before && shallow(before, listed)) return before
    isSame = false
    return listed
  })
  known = { sessions, list: isSame ? known.list : list }
  return known.list
}

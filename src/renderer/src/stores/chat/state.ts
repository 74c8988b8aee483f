/**
 * The conversations in memory and the two ways to change one of them. What a change does not touch keeps its
 * identity, so a piece of streamed text redraws one message and nothing else.
 */
import type { UnifiedMessage } from '../../lib/api/messages.ts'
import type { Session } from './session.ts'

export interface ChatState {
  /** In the order of the database after a load (latest change first); newer ones at the end. */
  sessions: Session[]
  activeSessionId: string | null
  /** The message that streams in the active session. */
  streamingMessageId: string | null
  /** Session id to the id of the message that streams in it. */
  streamingMessages: Record<string, string>
  /** The first load has ended, successfully or not. */
  _loaded: boolean
}

export function findSession(state: Pick<ChatState, 'sessions'>, id: string | null): Session | undefined {
  return state.sessions.find((session) => session.id === id)
}

export function changeSession<State extends Pick<ChatState, 'sessions'>>(
  state: State,
  id: string,
  change: (session: Session) => Session,
): State {
  const index = state.sessions.findIndex((session) => session.id === id)
  const session = state.sessions[index]
  if (!session) return state
  const changed = change(session)
  return changed === session ? state : { ...state, sessions: state.sessions.with(index, changed) }
}

export function changeMessage<State extends Pick<ChatState, 'sessions'>>(
  state: State,
  sessionId: string,
  messageId: string,
  change: (message: UnifiedMessage) => UnifiedMessage,
): State {
  return changeSession(state, sessionId, (session) => {
    // From the end, where the streaming message stands.
    const index = session.messages.findLastIndex((message) => message.id === messageId)
    const message = session.messages[index]
    if (!message) return session
    const changed = change(message)
    return changed === message ? session : { ...session, messages: session.messages.with(index, changed) }
  })
}

/** The active session and its streaming message, which change together. */
export function activate<State extends Pick<ChatState, 'activeSessionId' | 'streamingMessageId'>>(
  state: State & Pick<ChatState, 'streamingMessages'>,
  activeSessionId: string | null,
): State {
  const streamingMessageId = (activeSessionId && state.streamingMessages[activeSessionId]) || null
  return { ...state, activeSessionId, streamingMessageId }
}

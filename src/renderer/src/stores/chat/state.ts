/**
 * The conversations in memory and how they change. What a change does not touch keeps its identity, so a piece
 * of streamed text redraws one message and nothing else.
 */
import type { UnifiedMessage } from '../../base/api/messages.ts'
import type { Session } from './session.ts'

/** What can be chosen for a conversation before it has begun. */
export type SessionChoice = Partial<
  Pick<Session, 'mode' | 'providerId' | 'modelId' | 'workingFolder' | 'sshConnectionId' | 'planMode'>
>

export interface ChatState {
  /** In the order of the database after a load (latest change first); newer ones at the end. */
  sessions: Session[]
  /** Null on the home page. */
  activeSessionId: string | null
  /**
   * Choices for the conversation that is yet to begin. A mode or model that is missing is that of the conversation that was
   * on screen last.
   */
  nextSession: SessionChoice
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

/** Whether the conversation is in plan mode. Null stands for the one that is yet to begin. */
export function isPlanned(state: Pick<ChatState, 'sessions' | 'nextSession'>, id: string | null): boolean {
  return (id === null ? state.nextSession : findSession(state, id))?.planMode === true
}

export function changeSession(
  state: ChatState,
  id: string,
  change: (session: Session) => Session,
): ChatState {
  const index = state.sessions.findIndex((session) => session.id === id)
  const session = state.sessions[index]
  if (!session) return state
  const changed = change(session)
  return changed === session ? state : { ...state, sessions: state.sessions.with(index, changed) }
}

export function changeMessage(
  state: ChatState,
  sessionId: string,
  messageId: string,
  change: (message: UnifiedMessage) => UnifiedMessage,
): ChatState {
  return changeSession(state, sessionId, (session) => {
    // Looked for from the end, where the streaming message stands.
    const index = session.messages.findLastIndex((message) => message.id === messageId)
    const message = session.messages[index]
    if (!message) return session
    const changed = change(message)
    return changed === message ? session : { ...session, messages: session.messages.with(index, changed) }
  })
}

/** Puts the session at the end of the list, and on screen. */
export function addSession(state: ChatState, session: Session): ChatState {
  const others = state.sessions.filter(({ id }) => id !== session.id)
  return activate({ ...state, sessions: [...others, session] }, session.id)
}

/** In place of the active session comes the first one that remains. */
export function removeSession(state: ChatState, sessionId: string): ChatState {
  const { [sessionId]: _ended, ...streamingMessages } = state.streamingMessages
  const sessions = state.sessions.filter(({ id }) => id !== sessionId)
  const next = state.activeSessionId === sessionId ? (sessions[0]?.id ?? null) : state.activeSessionId
  return activate({ ...state, sessions, streamingMessages }, next)
}

/** The active session and its streaming message change together. */
export function activate(state: ChatState, activeSessionId: string | null): ChatState {
  const streamingMessageId = (activeSessionId && state.streamingMessages[activeSessionId]) || null
  return { ...state, activeSessionId, streamingMessageId }
}

export function setStreamingMessage(
  state: ChatState,
  sessionId: string,
  messageId: string | null,
): ChatState {
  const { [sessionId]: _ended, ...others } = state.streamingMessages
  const streamingMessages = messageId ? { ...others, [sessionId]: messageId } : others
  return activate({ ...state, streamingMessages }, state.activeSessionId)
}

/** The tool calls of every session, and those of the session on screen once more for the views. */
import { NO_TOOL_CALLS, type SessionToolCalls } from './tool-call-lists.ts'
import type { ToolCallState } from './tool-calls.ts'

export interface ToolCallsOfSessions {
  /** By session id. */
  sessionToolCallsCache: Record<string, SessionToolCalls>
  /** The session whose lists are the next three. */
  toolCallSessionId: string | null
  /** Calls that wait for approval, oldest first; the approval dialog shows the first. */
  pendingToolCalls: ToolCallState[]
  /** Calls in every other status, oldest first. */
  executedToolCalls: ToolCallState[]
  /** Tools the user allowed during the current run; their calls are not asked again. */
  approvedToolNames: string[]
}

export function toolCallsOf(state: ToolCallsOfSessions, sessionId: string | null): SessionToolCalls {
  return state.sessionToolCallsCache[sessionId ?? ''] ?? NO_TOOL_CALLS
}

export interface OpenQuestion {
  sessionId: string
  toolCall: ToolCallState
}

/**
 * The call that the user is asked about next: one of the conversation on screen, else of any other, so that none waits
 * unseen.
 */
export function findOpenQuestion(state: ToolCallsOfSessions): Partial<OpenQuestion> {
  const { toolCallSessionId, sessionToolCallsCache } = state
  const others = Object.keys(sessionToolCallsCache)
  for (const sessionId of toolCallSessionId === null ? others : [toolCallSessionId, ...others]) {
    const [toolCall] = toolCallsOf(state, sessionId).pending
    if (toolCall) return { sessionId, toolCall }
  }
  return {}
}

export function setToolCalls(
  state: ToolCallsOfSessions,
  sessionId: string,
  lists: SessionToolCalls,
): ToolCallsOfSessions {
  const sessionToolCallsCache = { ...state.sessionToolCallsCache, [sessionId]: lists }
  return showToolCalls({ ...state, sessionToolCallsCache }, state.toolCallSessionId)
}

export function showToolCalls(
  state: ToolCallsOfSessions,
  toolCallSessionId: string | null,
): ToolCallsOfSessions {
  const { pending, executed, approvedToolNames } = toolCallsOf(state, toolCallSessionId)
  return {
    ...state,
    toolCallSessionId,
    pendingToolCalls: pending,
    executedToolCalls: executed,
    approvedToolNames,
  }
}

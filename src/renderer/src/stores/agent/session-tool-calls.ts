/** Which session's tool calls are on screen, and where those of the others are kept meanwhile. */
import type { ToolCallState } from '../../lib/agent/tool-calls.ts'
import type { SessionToolCalls } from './records.ts'
import { NO_TOOL_CALLS } from './tool-call-lists.ts'

export interface ToolCallsOfSessions {
  /** The session whose lists are the next three. */
  toolCallSessionId: string | null
  /** Calls that wait for approval, oldest first; the approval dialog shows the first. */
  pendingToolCalls: ToolCallState[]
  /** Calls in every other status, oldest first. */
  executedToolCalls: ToolCallState[]
  /** Tools the user allowed during the current run; their calls are not asked again. */
  approvedToolNames: string[]
  /** The same three lists of every other session. */
  sessionToolCallsCache: Record<string, SessionToolCalls>
}

export function toolCallsOf(state: ToolCallsOfSessions, sessionId: string): SessionToolCalls {
  if (sessionId !== state.toolCallSessionId) return state.sessionToolCallsCache[sessionId] ?? NO_TOOL_CALLS
  const { pendingToolCalls: pending, executedToolCalls: executed, approvedToolNames } = state
  return { pending, executed, approvedToolNames }
}

export function setToolCalls(
  state: ToolCallsOfSessions,
  sessionId: string,
  lists: SessionToolCalls,
): Partial<ToolCallsOfSessions> {
  if (sessionId === state.toolCallSessionId) return onScreen(lists)
  return { sessionToolCallsCache: { ...state.sessionToolCallsCache, [sessionId]: lists } }
}

export function showToolCalls(
  state: ToolCallsOfSessions,
  sessionId: string | null,
): Partial<ToolCallsOfSessions> {
  const { toolCallSessionId: previousId } = state
  if (sessionId === previousId) return state
  const cache = { ...state.sessionToolCallsCache }
  if (previousId !== null) cache[previousId] = toolCallsOf(state, previousId)
  const lists = sessionId === null ? NO_TOOL_CALLS : toolCallsOf(state, sessionId)
  if (sessionId !== null) delete cache[sessionId]
  return { toolCallSessionId: sessionId, ...onScreen(lists), sessionToolCallsCache: cache }
}

export function dropToolCalls(state: ToolCallsOfSessions, sessionId: string): Partial<ToolCallsOfSessions> {
  if (sessionId === state.toolCallSessionId) return onScreen(NO_TOOL_CALLS)
  const { [sessionId]: _dropped, ...sessionToolCallsCache } = state.sessionToolCallsCache
  return { sessionToolCallsCache }
}

function onScreen({ pending, executed, approvedToolNames }: SessionToolCalls) {
  return { pendingToolCalls: pending, executedToolCalls: executed, approvedToolNames }
}

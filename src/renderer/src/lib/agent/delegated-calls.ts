/** How sub-agents and teammates make their tool calls: with the rights of the run that they work for. */
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { ending } from '../../stores/chat/call-endings.ts'
import type { AgentEvent, ApproveToolCall } from './types.ts'

/** Whoever answers for the caller answers for its helper too, and learns its name. */
export function askForHelper(name: string, ask: ApproveToolCall | undefined): ApproveToolCall {
  return async (toolCall, signal) => {
    const askedBy = toolCall.askedBy ? `${name} → ${toolCall.askedBy}` : name
    return (await ask?.({ ...toolCall, askedBy }, signal)) ?? false
  }
}

/** The calls of one run, each as it was last heard of. */
export interface CallLog {
  /** Answers the call when the event was about one. */
  note(event: AgentEvent): ToolCallState | undefined
  list(): ToolCallState[]
  /** The run is over: answers the calls that it has left unfinished, now as stopped. */
  close(): ToolCallState[]
}

export function createCallLog(sessionId: string | undefined): CallLog {
  const calls = new Map<string, ToolCallState>()
  const put = (toolCall: ToolCallState) => {
    calls.set(toolCall.id, toolCall)
    // Calls that the user was asked about stand in the session's own list as well.
    if (sessionId) useAgentStore.getState().updateToolCall(sessionId, toolCall.id, toolCall)
    return toolCall
  }
  return {
    note: (event) =>
      event.type === 'tool_call_start' || event.type === 'tool_call_result' ? put(event.toolCall) : undefined,
    list: () => [...calls.values()],
    close: () =>
      [...calls.values()]
        .filter(({ status }) => status === 'running')
        .map((call) =>
          put({ ...call, status: 'error', failure: ending('stopped'), completedAt: Date.now() }),
        ),
  }
}

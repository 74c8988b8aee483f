/** How sub-agents and teammates make their tool calls: with the rights of the run that they work for. */
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { ending } from '../../stores/chat/call-endings.ts'
import type { AgentEvent, ApproveToolCall } from './types.ts'

/** Has a helper's calls approved by whoever approves those of its caller, and adds the helper's name to the question. */
export function askForHelper(name: string, ask: ApproveToolCall | undefined): ApproveToolCall {
  return async (toolCall, signal) => {
    const askedBy = toolCall.askedBy ? `${name} → ${toolCall.askedBy}` : name
    return (await ask?.({ ...toolCall, askedBy }, signal)) ?? false
  }
}

/** The tool calls of one run, each in its latest state. */
export interface CallLog {
  /** Records the event, and answers the tool call that it is about, if any. */
  note(event: AgentEvent): ToolCallState | undefined
  list(): ToolCallState[]
  /** Called when the run is over: marks the calls that it has left unfinished as stopped, and answers them. */
  close(): ToolCallState[]
}

export function createCallLog(sessionId: string | undefined): CallLog {
  const calls = new Map<string, ToolCallState>()
  const put = (toolCall: ToolCallState) => {
    calls.set(toolCall.id, toolCall)
    // A call that the user was asked about is in the session's own list as well.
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

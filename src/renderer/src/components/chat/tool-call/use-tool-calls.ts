import { useRef } from 'react'
import type { ToolUseBlock } from '../../../base/api/messages.ts'
import type { ToolCallState } from '../../../stores/agent/tool-calls.ts'
import { type AgentState, useAgentStore } from '../../../stores/agent-store.ts'
import { type StoredResult, type ToolCallView, viewToolCall } from './call-view.ts'

/**
 * Follows the calls of a message, each as it stands now. What is known of the latest run stays after its end: how long
 * a call took, and what a command had printed when it was stopped, are stored nowhere else.
 */
export function useToolCalls(
  blocks: ToolUseBlock[],
  results: ReadonlyMap<string, StoredResult> | undefined,
): ToolCallView[] {
  const last = useRef<(ToolCallState | undefined)[]>([])
  const live = useAgentStore((state) => {
    const found = blocks.map(({ id }) => findCall(state, id))
    // By hand: the store's own comparison makes a map of each list, and there may be thousands of calls.
    const isSame =
      found.length === last.current.length && found.every((call, at) => call === last.current[at])
    if (!isSame) last.current = found
    return last.current
  })
  return blocks.map((block, index) => viewToolCall(block, live[index], results?.get(block.id)))
}

/** A long conversation has hundreds of cards, and the list changes many times a second. */
const callsById = new WeakMap<ToolCallState[], Map<string, ToolCallState>>()

function findCall({ executedToolCalls, pendingToolCalls }: AgentState, id: string) {
  let calls = callsById.get(executedToolCalls)
  if (!calls) {
    calls = new Map(executedToolCalls.map((call) => [call.id, call]))
    callsById.set(executedToolCalls, calls)
  }
  return calls.get(id) ?? pendingToolCalls.find((call) => call.id === id)
}

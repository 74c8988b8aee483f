import { useRef } from 'react'
import type { ToolUseBlock } from '../../../base/api/messages.ts'
import { findProcessOfCall } from '../../../stores/agent/background-processes.ts'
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
  const live = useOfEach(blocks, findCall)
  return useCommandStates(
    blocks.map((block, index) => viewToolCall(block, live[index], results?.get(block.id))),
  )
}

/** A command in the background outlives its call, whose card then shows the state of the command. */
export function useCommandStates(calls: ToolCallView[]): ToolCallView[] {
  const states = useOfEach(calls, ({ backgroundProcesses }, { name, toolUseId = '' }) => {
    const command = name === 'Bash' ? findProcessOfCall(backgroundProcesses, toolUseId) : undefined
    if (command?.status === 'running') return 'running'
    return command?.exitCode ? 'error' : undefined
  })
  return calls.map((call, index) => {
    const status = states[index]
    return status ? { ...call, status } : call
  })
}

/**
 * Compares the results by hand: the store's own comparison makes a map of each list, and there may be thousands of calls.
 */
function useOfEach<Item, Found>(items: Item[], find: (state: AgentState, item: Item) => Found): Found[] {
  const last = useRef<Found[]>([])
  return useAgentStore((state) => {
    const found = items.map((item) => find(state, item))
    const isSame =
      found.length === last.current.length && found.every((value, at) => value === last.current[at])
    if (!isSame) last.current = found
    return last.current
  })
}

/** Maps each list of calls by id once: hundreds of cards look into it, and it changes many times a second. */
const callsById = new WeakMap<ToolCallState[], Map<string, ToolCallState>>()

function findCall({ executedToolCalls, pendingToolCalls }: AgentState, { id }: ToolUseBlock) {
  let calls = callsById.get(executedToolCalls)
  if (!calls) {
    calls = new Map(executedToolCalls.map((call) => [call.id, call]))
    callsById.set(executedToolCalls, calls)
  }
  return calls.get(id) ?? pendingToolCalls.find((call) => call.id === id)
}

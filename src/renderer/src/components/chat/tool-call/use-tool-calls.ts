import { useShallow } from 'zustand/react/shallow'
import type { ToolUseBlock } from '../../../lib/api/messages.ts'
import { type AgentState, useAgentStore } from '../../../stores/agent-store.ts'
import { type StoredResult, type ToolCallView, viewToolCall } from './call-view.ts'

/** Follows the calls of a message, each as it stands now. */
export function useToolCalls(
  blocks: ToolUseBlock[],
  results: ReadonlyMap<string, StoredResult> | undefined,
  isLive: boolean,
): ToolCallView[] {
  const live = useAgentStore(
    useShallow((state) => (isLive ? blocks.map(({ id }) => findCall(state, id)) : NONE)),
  )
  return blocks.map((block, index) => viewToolCall(block, live[index], results?.get(block.id)))
}

const NONE: undefined[] = []

function findCall({ executedToolCalls, pendingToolCalls }: AgentState, id: string) {
  const isMeant = (call: { id: string }) => call.id === id
  return executedToolCalls.findLast(isMeant) ?? pendingToolCalls.find(isMeant)
}

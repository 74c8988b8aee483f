import { useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'
import {
  blocksOf,
  type ToolResultBlock,
  type ToolUseBlock,
  type UnifiedMessage,
} from '../../../base/api/messages.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useTeamStore } from '../../../stores/team-store.ts'
import { type ToolCallView, viewToolCall } from '../../chat/tool-call/call-view.ts'
import { useToolCalls } from '../../chat/tool-call/use-tool-calls.ts'
import { useSessionId } from '../session-state.ts'
import { changesFiles, findArtifacts } from './artifacts.ts'

/** All calls of the conversation on screen that change files: first those of helpers, then its own agent's. */
export function useFileCalls(): ToolCallView[] {
  const blocks = useChatStore(
    useShallow((state) => findBlocks(findSession(state, state.activeSessionId)?.messages ?? [])),
  )
  const [uses, results] = useMemo(() => {
    const results = blocks.filter((block) => block.type === 'tool_result')
    return [
      blocks.filter((block) => block.type === 'tool_use'),
      new Map(results.map((result) => [result.toolUseId, result])),
    ]
  }, [blocks])
  const own = useToolCalls(uses, results)
  return [...useHelperCalls(), ...own]
}

export function useArtifactCount(): number {
  const { modified, deleted } = findArtifacts(useFileCalls())
  return modified.length + deleted.length
}

type CallBlock = ToolUseBlock | ToolResultBlock

/** By message: most stay the same while an answer grows. */
const known = new WeakMap<UnifiedMessage, CallBlock[]>()

function findBlocks(messages: UnifiedMessage[]): CallBlock[] {
  const ids = new Set<string>()
  return messages.flatMap((message) => {
    const blocks = known.get(message) ?? blocksOf(message).filter(isOfCall)
    known.set(message, blocks)
    for (const block of blocks) if (block.type === 'tool_use') ids.add(block.id)
    return blocks.filter((block) => block.type === 'tool_use' || ids.has(block.toolUseId))
  })
}

const isOfCall = (block: ReturnType<typeof blocksOf>[number]): block is CallBlock =>
  block.type === 'tool_result' || (block.type === 'tool_use' && changesFiles(block))

function useHelperCalls(): ToolCallView[] {
  const sessionId = useSessionId() ?? undefined
  const subAgents = useAgentStore(
    useShallow(({ subAgentHistory, completedSubAgents, activeSubAgents }) =>
      [...subAgentHistory, ...Object.values(completedSubAgents), ...Object.values(activeSubAgents)]
        .filter((subAgent) => subAgent.sessionId === sessionId)
        .flatMap(({ toolCalls }) => toolCalls.filter(changesFiles)),
    ),
  )
  const teammates = useTeamStore(
    useShallow(({ teamHistory, getSessionTeam }) =>
      [...teamHistory.filter((team) => team.sessionId === sessionId), getSessionTeam(sessionId)].flatMap(
        (team) => team?.members.flatMap(({ toolCalls }) => toolCalls.filter(changesFiles)) ?? [],
      ),
    ),
  )
  return [...subAgents, ...teammates].map((call) => viewToolCall(call, call, undefined))
}

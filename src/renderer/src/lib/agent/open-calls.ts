/** Ends the calls of an answer that will get no result any more, because the run, or an attempt of it, is over. */
import { blocksOf, type ToolResultBlock } from '../../base/api/messages.ts'
import { toolCallsOf } from '../../stores/agent/session-tool-calls.ts'
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { ending, endingResult } from '../../stores/chat/call-endings.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { tellFindings } from './sub-agents/findings.ts'

/**
 * Marks the calls as ended on their cards, and answers the results that the record gets for them. Teammates and sub-agents
 * see to their own calls.
 */
export function endOpenCalls(sessionId: string, answerId: string, isStopped: boolean): ToolResultBlock[] {
  const messages = useChatStore.getState().getSessionMessages(sessionId)
  const answerAt = messages.findLastIndex(({ id }) => id === answerId)
  const [answer, ...later] = answerAt < 0 ? [] : messages.slice(answerAt)
  const results = later
    .flatMap(blocksOf)
    .flatMap((block) => (block.type === 'tool_result' ? block.toolUseId : []))
  const answered = new Set(results)
  const { executed } = toolCallsOf(useAgentStore.getState(), sessionId)
  const calls = new Map(executed.map((call) => [call.id, call]))
  return (answer ? blocksOf(answer) : []).flatMap((block) => {
    if (block.type !== 'tool_use' || answered.has(block.id)) return []
    const { startedAt, status, failure, output = tellSubAgent(block.id, calls) } = calls.get(block.id) ?? {}
    if (failure?.reason === 'denied') return endingResult(block.id, 'denied')
    const untold = status === 'streaming' ? 'notWhole' : 'notBegun'
    const reason = startedAt ? (isStopped ? 'stopped' : 'interrupted') : isStopped ? untold : 'brokenOff'
    const ended = { status: 'error', failure: ending(reason), completedAt: Date.now() } as const
    useAgentStore.getState().updateToolCall(sessionId, block.id, ended)
    return endingResult(block.id, reason, output)
  })
}

/** What a stopped sub-agent has said and done is its output, like what a stopped command has printed. */
function tellSubAgent(toolUseId: string, calls: ReadonlyMap<string, ToolCallState>): string | undefined {
  const { [toolUseId]: subAgent } = useAgentStore.getState().activeSubAgents
  if (!subAgent) return undefined
  const steps = subAgent.toolCalls.map((call) => {
    const { id, output = endingResult(id, 'stopped', calls.get(id)?.output).content } = call
    return { ...call, output }
  })
  return tellFindings(subAgent.streamingText, steps)
}

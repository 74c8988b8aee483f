/** A sub-agent's run as its card shows it: followed while it works, afterwards read from the stored result. */

import { META_PREFIX } from '../../../base/api/sub-agent-header.ts'
import { parseSubAgentMeta, type SubAgentMeta } from '../../../lib/agent/sub-agents/meta.ts'
import type { SubAgentState } from '../../../stores/agent/sub-agents.ts'
import { isEnding } from '../../../stores/chat/call-endings.ts'
import { type ToolCallView, type ToolCardProps, viewToolCall } from '../tool-call/call-view.ts'

export interface SubAgentRunView {
  /** "waiting" for one of the places that all sub-agents share; nothing while the call itself still arrives. */
  state: 'waiting' | 'running' | 'done' | 'failed' | 'stopped' | undefined
  iterations: number | undefined
  toolCalls: ToolCallView[]
  startedAt?: number | undefined
  /** Absent while it works. */
  elapsed?: number | undefined
  usage?: SubAgentMeta['usage'] | undefined
  /** What the sub-agent has written so far; in the end its result, or why there is none. */
  text: string
  hasResult: boolean
  failure?: ToolCallView['failure']
}

export function viewSubAgentRun(
  { output, status, failure, isLive }: Pick<ToolCardProps, 'output' | 'status' | 'failure' | 'isLive'>,
  record: SubAgentState | undefined,
): SubAgentRunView {
  const hasFailed = failure && (!isEnding(failure) || failure.reason === 'denied')
  // The output of a stopped run is written for the model. The record has the sub-agent's own words.
  const result = failure?.reason === 'stopped' && record ? undefined : readResult(output)
  if (result || hasFailed) {
    const { meta, text = '' } = result ?? {}
    return {
      state: hasFailed ? 'failed' : failure ? 'stopped' : 'done',
      iterations: meta?.iterations,
      toolCalls: (meta?.toolCalls ?? []).map(viewStoredCall),
      elapsed: meta?.elapsed,
      usage: meta?.usage,
      text: hasFailed ? failure.error : text,
      hasResult: true,
      failure,
    }
  }
  if (!record) {
    const isWaiting = isLive && status === 'running'
    const state = isWaiting ? 'waiting' : isLive ? undefined : 'stopped'
    return { state, iterations: undefined, toolCalls: [], text: '', hasResult: false }
  }
  const { isRunning, iteration, toolCalls, streamingText, startedAt, completedAt } = record
  return {
    state: isRunning ? 'running' : isLive ? 'done' : 'stopped',
    iterations: iteration,
    toolCalls: toolCalls.map((call) => viewToolCall(call, call, undefined)),
    startedAt,
    elapsed: completedAt === null ? undefined : completedAt - startedAt,
    text: streamingText,
    hasResult: false,
  }
}

/** Undefined for a result that was cut within its header: the card then shows what the record still knows. */
function readResult(output: ToolCallView['output']): ReturnType<typeof parseSubAgentMeta> | undefined {
  if (output === undefined) return undefined
  if (typeof output !== 'string') return { text: '' }
  const result = parseSubAgentMeta(output)
  return !result.meta && output.startsWith(META_PREFIX) ? undefined : result
}

const viewStoredCall = (call: SubAgentMeta['toolCalls'][number]): ToolCallView =>
  viewToolCall(call, { ...call, status: call.status === 'error' ? 'error' : 'completed' }, undefined)

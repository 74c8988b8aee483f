/**
 * An agent at work without a conversation of its own: a sub-agent, a teammate, a job. Nothing of it is stored here;
 * whoever has it work hears what happens and gets all that came of it.
 */
import type { CutOff, TokenUsage, UnifiedMessage } from '../../base/api/messages.ts'
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import { runAgentLoop } from './agent-loop.ts'
import { limitsOf } from './compression/context-compression.ts'
import { createCallLog } from './delegated-calls.ts'
import { explainFailure } from './explain-failure.ts'
import {
  type AgentEvent,
  type AgentLoopConfig,
  type ApproveToolCall,
  isBeginning,
  type LoopEndReason,
} from './types.ts'
import { mergeUsage } from './usage.ts'

interface UnseenWork {
  messages: UnifiedMessage[]
  config: AgentLoopConfig
  context: ToolContext
  /** There is no user to ask but through this. */
  approve: ApproveToolCall
  /** With the calls so far, each as it was last heard of. */
  hear?(event: AgentEvent, listCalls: () => ToolCallState[]): void
}

export interface WorkResult {
  reason: LoopEndReason
  /** All that it said, a blank line between its rounds. */
  output: string
  iterations: number
  usage: TokenUsage
  toolCalls: ToolCallState[]
  /** What kept it from going on, in words. */
  error?: string
}

/** Never fails. Work that was stopped ends with what it had said and done. */
export async function workUnseen({
  messages,
  config,
  context,
  approve,
  hear,
}: UnseenWork): Promise<WorkResult> {
  const { signal } = config
  const calls = createCallLog(context.sessionId)
  const result: Omit<WorkResult, 'toolCalls'> = {
    reason: 'aborted',
    output: '',
    iterations: 0,
    usage: { inputTokens: 0, outputTokens: 0 },
  }
  let isNewRound = false
  let cutOff: CutOff | undefined
  let beforeRound = ''
  let hasBrokenOff = false
  const take = (event: AgentEvent): AgentEvent => {
    if (hasBrokenOff && isBeginning(event)) {
      hasBrokenOff = false
      isNewRound = true
      result.output = beforeRound
    }
    switch (event.type) {
      case 'iteration_start':
        result.iterations = event.iteration
        isNewRound = true
        beforeRound = result.output
        return event
      case 'attempt_failed':
        hasBrokenOff = true
        return event
      case 'text_delta': {
        // Between the two stood calls, which the text leaves out: what follows must not run into what came before.
        const text = isNewRound && result.output ? `\n\n${event.text}` : event.text
        isNewRound = false
        result.output += text
        return { ...event, text }
      }
      case 'message_end':
        if (event.usage) result.usage = mergeUsage(result.usage, event.usage)
        cutOff = event.cutOff
        return event
      case 'context_compressed':
        if (event.summary.usage) result.usage = mergeUsage(result.usage, event.summary.usage)
        return event
      case 'error':
        result.error = explainFailure(event.error, config.provider)
        return event
      case 'loop_end':
        result.reason = event.reason
        if (event.reason === 'completed' && cutOff)
          result.output += `\n\n[The answer was cut off here by its ${cutOff === 'length' ? 'length limit' : 'service'}.]`
        return event
      default:
        calls.note(event)
        return event
    }
  }
  const contextCompression = limitsOf(config.provider, messages)
  try {
    for await (const event of runAgentLoop(messages, { contextCompression, ...config }, context, approve)) {
      if (signal.aborted) break
      hear?.(take(event), calls.list)
    }
  } catch (error) {
    Object.assign(result, { reason: 'error', error: explainFailure(error, config.provider) })
  }
  if (signal.aborted) result.reason = 'aborted'
  for (const toolCall of calls.close()) hear?.({ type: 'tool_call_result', toolCall }, calls.list)
  return { ...result, toolCalls: calls.list() }
}

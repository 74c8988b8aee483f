/**
 * An agent at work without a conversation of its own: a sub-agent, a teammate, a job. Nothing of it is stored here;
 * whoever has it work hears what happens and gets all that came of it.
 */
import { nanoid } from 'nanoid'
import { type TokenUsage, textsOf, type UnifiedMessage } from '../../base/api/messages.ts'
import { withNote } from '../../locales/combine.ts'
import { texts } from '../../locales/texts.ts'
import type { ToolCallState } from '../../stores/agent/tool-calls.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import { runAgentLoop } from './agent-loop.ts'
import { limitsOf } from './compression/context-compression.ts'
import { createCallLog } from './delegated-calls.ts'
import { explainFailure } from './explain-failure.ts'
import { growAnswer, startAnswer } from './growing-answer.ts'
import type { AgentEvent, AgentLoopConfig, ApproveToolCall, LoopEndReason } from './types.ts'
import { mergeUsage, usageOf } from './usage.ts'

interface UnseenWork {
  messages: UnifiedMessage[]
  config: AgentLoopConfig
  context: ToolContext
  /** The only way to ask the user. */
  approve: ApproveToolCall
  /** `listCalls` answers the calls so far, each as it was last heard of. */
  hear(event: AgentEvent, listCalls: () => ToolCallState[]): void
}

export interface WorkResult {
  reason: LoopEndReason
  /** All that the agent has said, with a blank line between its rounds. */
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
  const result: Omit<WorkResult, 'toolCalls' | 'output'> = {
    reason: 'aborted',
    iterations: 0,
    usage: { inputTokens: 0, outputTokens: 0 },
  }
  let answer = startAnswer({ id: nanoid(), role: 'assistant', content: '', createdAt: Date.now() })
  const take = (event: AgentEvent): AgentEvent => {
    answer = growAnswer(answer, event)
    const used = usageOf(event)
    if (used) result.usage = mergeUsage(result.usage, used)
    switch (event.type) {
      case 'iteration_start':
        result.iterations = event.iteration
        return event
      case 'text_delta': {
        const texts = textsOf(answer.message.content)
        const isFirst = texts.length > 1 && texts.at(-1) === event.text
        return isFirst ? { ...event, text: BETWEEN_TEXTS + event.text } : event
      }
      case 'error':
        result.error = explainFailure(event.error, config.provider)
        return event
      case 'loop_end':
        result.reason = event.reason
        return event
      default:
        calls.note(event)
        return event
    }
  }
  const contextCompression = limitsOf(config.provider, messages)
  const isUnwatched = context.jobId !== undefined
  try {
    for await (const event of runAgentLoop(
      messages,
      { contextCompression, isUnwatched, ...config },
      context,
      approve,
    )) {
      if (signal.aborted) break
      hear(take(event), calls.list)
    }
  } catch (error) {
    Object.assign(result, { reason: 'error', error: explainFailure(error, config.provider) })
  }
  if (signal.aborted) result.reason = 'aborted'
  for (const toolCall of calls.close()) hear({ type: 'tool_call_result', toolCall }, calls.list)
  const { message, beforeRound, cutOff, explanation = '' } = answer
  // The service's filter has refused the question itself.
  if (result.reason === 'completed' && cutOff === 'filter' && message.content.length === beforeRound.length) {
    const sentence = texts.t('answer.cutOff.filtered', { ns: 'chat' })
    Object.assign(result, { reason: 'error', error: withNote(sentence, explanation) })
  }
  const output = textsOf(message.content).filter((text) => text.trim())
  if (result.reason === 'completed' && cutOff)
    output.push(`[The answer was cut off here by its ${cutOff === 'length' ? 'length limit' : 'service'}.]`)
  return { ...result, output: output.join(BETWEEN_TEXTS), toolCalls: calls.list() }
}

/** Stands where the output leaves calls out: what follows them must not run into what came before. */
const BETWEEN_TEXTS = '\n\n'

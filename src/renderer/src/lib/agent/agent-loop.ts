/**
 * Every agent run goes through this loop: ask the model, run the tools that it calls, ask again, until it has
 * no more to do. It works only while its consumer asks for the next event, and writes no store.
 */
import { nanoid } from 'nanoid'
import { endFiltered } from '../../base/api/filtered-turns.ts'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import { createSignedInProvider } from '../provider-sign-in/signed-in-provider.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import { createRunConversation } from './run-conversation.ts'
import { runToolCalls } from './run-tool-calls.ts'
import { noteToolCallIds } from './tool-call-ids.ts'
import type { AgentEvent, AgentLoopConfig, ApproveToolCall, LoopEndReason, ToolCallResult } from './types.ts'

export async function* runAgentLoop(
  messages: UnifiedMessage[],
  config: AgentLoopConfig,
  toolContext: ToolContext,
  approve: ApproveToolCall,
): AsyncGenerator<AgentEvent, void> {
  yield { type: 'loop_start' }
  const { maxIterations = 0, signal, messageQueue } = config
  const limit = Number.isFinite(maxIterations) && maxIterations > 0 ? maxIterations : Infinity
  noteToolCallIds(messages)
  const provider = endFiltered(createSignedInProvider(config.provider))
  const conversation = createRunConversation(messages, provider, config)

  for (let iteration = 1; iteration <= limit; iteration++) {
    if (config.isOver?.()) return yield end('completed')
    yield* conversation.makeRoom()
    if (signal.aborted) return yield end('aborted')
    conversation.add(...(messageQueue?.drain() ?? []))
    yield { type: 'iteration_start', iteration }

    const answer = yield* conversation.ask()
    if (!answer) return yield end('aborted')
    if (answer instanceof Error) {
      yield { type: 'error', error: answer }
      return yield end('error')
    }
    conversation.add(answer.message)
    if (!answer.calls.length) return yield end('completed')

    const toolResults = yield* runToolCalls(answer.calls, config, toolContext, approve)
    if (!toolResults) return yield end('aborted')
    conversation.add(toResultMessage(toolResults))
    yield { type: 'iteration_end', stopReason: 'tool_use', toolResults }
  }
  yield end('max_iterations')
}

const end = (reason: LoopEndReason): AgentEvent => ({ type: 'loop_end', reason })

/** The loop's own conversation and the stored one hold the results in the same form. */
export function toResultMessage(toolResults: ToolCallResult[]): UnifiedMessage {
  const content = toolResults.map((result) => ({ type: 'tool_result' as const, ...result }))
  return { id: nanoid(), role: 'user', content, createdAt: Date.now() }
}

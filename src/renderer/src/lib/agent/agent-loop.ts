/**
 * Every agent run goes through this loop: ask the model, run the tools that it calls, ask again, until it has
 * no more to do. It works only while its consumer asks for the next event, and writes no store.
 */
import { nanoid } from 'nanoid'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import { createProvider } from '../../base/api/registry.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import { isTooLong, requestAnswer } from './agent-request.ts'
import {
  isTooShort,
  preCompressMessages,
  shouldCompress,
  shouldPreCompress,
} from './compression/context-compression.ts'
import { runToolCalls } from './run-tool-calls.ts'
import { noteToolCallIds } from './tool-call-ids.ts'
import type { AgentEvent, AgentLoopConfig, ApproveToolCall, LoopEndReason, ToolCallResult } from './types.ts'

/** Without `onApprovalNeeded` nobody is asked and every call is run: leave it out only where all are harmless. */
export async function* runAgentLoop(
  messages: UnifiedMessage[],
  config: AgentLoopConfig,
  toolContext: ToolContext,
  onApprovalNeeded?: ApproveToolCall,
): AsyncGenerator<AgentEvent, void> {
  yield { type: 'loop_start' }
  const adapter = createProvider(config.provider)
  const { maxIterations = 0, signal, messageQueue } = config
  const limit = Number.isFinite(maxIterations) && maxIterations > 0 ? maxIterations : Infinity
  noteToolCallIds(messages)
  let conversation = [...messages]
  let contextTokens = config.contextCompression?.contextTokens ?? 0
  let mayClear = config.contextCompression !== undefined
  const ask = () => requestAnswer(adapter, conversation, config)

  for (let iteration = 1; iteration <= limit; iteration++) {
    if (config.isOver?.()) return yield end('completed')
    const compressed = yield* compress(conversation, contextTokens, config)
    if (compressed) {
      conversation = compressed
      contextTokens = 0
    }
    if (signal.aborted) return yield end('aborted')
    conversation.push(...(messageQueue?.drain() ?? []))
    yield { type: 'iteration_start', iteration }

    let answer = yield* ask()
    // What the tools have brought since the last count can be more than the model has room for.
    if (isTooLong(answer) && !isTooShort(conversation.length)) {
      const shorter = yield* compress(conversation, Number.POSITIVE_INFINITY, config)
      conversation = shorter ?? conversation
      if (shorter) answer = yield* ask()
    }
    // Then it is in the latest results, which the summary leaves alone. A model that asks for them again gets them.
    if (isTooLong(answer) && mayClear) {
      mayClear = false
      conversation = preCompressMessages(conversation, 0)
      answer = yield* ask()
    }
    if (!answer) return yield end('aborted')
    if (answer instanceof Error) {
      yield { type: 'error', error: answer }
      return yield end('error')
    }
    contextTokens = answer.contextTokens || contextTokens
    conversation.push(answer.message)
    if (!answer.calls.length) return yield end('completed')

    const toolResults = yield* runToolCalls(answer.calls, config, toolContext, onApprovalNeeded)
    if (!toolResults) return yield end('aborted')
    conversation.push(toResultMessage(toolResults))
    yield { type: 'iteration_end', stopReason: 'tool_use', toolResults }
  }
  yield end('max_iterations')
}

const end = (reason: LoopEndReason): AgentEvent => ({ type: 'loop_end', reason })

/** One form for the loop's own conversation and for the stored one. */
export function toResultMessage(toolResults: ToolCallResult[]): UnifiedMessage {
  const content = toolResults.map((result) => ({ type: 'tool_result' as const, ...result }))
  return { id: nanoid(), role: 'user', content, createdAt: Date.now() }
}

/** Goes by what the last request filled. */
async function* compress(
  conversation: UnifiedMessage[],
  contextTokens: number,
  { contextCompression, signal }: AgentLoopConfig,
): AsyncGenerator<AgentEvent, UnifiedMessage[] | undefined> {
  if (!contextTokens || !contextCompression || signal.aborted) return undefined
  const { config, compressFn } = contextCompression
  if (shouldPreCompress(contextTokens, config)) return preCompressMessages(conversation)
  if (!shouldCompress(contextTokens, config)) return undefined

  yield { type: 'context_compression_start' }
  try {
    const compressed = await compressFn(conversation)
    yield {
      type: 'context_compressed',
      originalCount: conversation.length,
      newCount: compressed.length,
    }
    return [...compressed]
  } catch (error) {
    // The run goes on with what it has, and tries again before the next request.
    if (!signal.aborted) console.error('[Agent Loop] Context compression failed:', error)
    return undefined
  }
}

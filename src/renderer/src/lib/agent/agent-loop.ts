/**
 * Every agent run goes through this loop: ask the model, run the tools that it calls, ask again, until it has
 * no more to do. It works only while its consumer asks for the next event, and writes no store.
 */
import { nanoid } from 'nanoid'
import { guessTokens } from '../../base/api/context.ts'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import { createProvider } from '../../base/api/registry.ts'
import type { ToolContext } from '../tools/tool-types.ts'
import { isTooLong, requestAnswer } from './agent-request.ts'
import {
  type Compression,
  compressMessages,
  fillOf,
  planCompression,
} from './compression/context-compression.ts'
import { cutAllResults, cutOldResults } from './compression/cut-results.ts'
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
  const ask = () => requestAnswer(adapter, conversation, config)
  const compress = async function* (): AsyncGenerator<AgentEvent, boolean> {
    const summary = yield* sumUp(conversation, contextTokens, config)
    if (!summary) return false
    conversation = summary.messages
    contextTokens = summary.contextTokens
    return true
  }

  for (let iteration = 1; iteration <= limit; iteration++) {
    if (config.isOver?.()) return yield end('completed')
    const fill = fillOf(contextTokens, config.contextCompression)
    // The first request begins like the last one of the run before, which the server still has in its cache.
    if (fill === 'filling' && iteration > 1) conversation = cutOldResults(conversation)
    if (fill === 'full') yield* compress()
    if (signal.aborted) return yield end('aborted')
    conversation.push(...(messageQueue?.drain() ?? []))
    yield { type: 'iteration_start', iteration }

    let answer = yield* ask()
    // What the tools have brought since the last count can be more than the model has room for.
    if (isTooLong(answer)) {
      const isShorter = yield* compress()
      if (isShorter) answer = yield* ask()
    }
    // Then it is in the latest results, which the summary leaves alone.
    if (isTooLong(answer) && config.contextCompression) {
      const cut = cutAllResults(conversation)
      const isShorter = cut !== conversation
      conversation = cut
      if (isShorter) answer = yield* ask()
    }
    if (!answer) return yield end('aborted')
    if (answer instanceof Error) {
      yield { type: 'error', error: answer }
      return yield end('error')
    }
    contextTokens = answer.contextTokens || contextTokens + guessTokens([answer.message])
    conversation.push(answer.message)
    if (!answer.calls.length) return yield end('completed')

    const toolResults = yield* runToolCalls(answer.calls, config, toolContext, onApprovalNeeded)
    if (!toolResults) return yield end('aborted')
    const results = toResultMessage(toolResults)
    conversation.push(results)
    contextTokens += guessTokens([results])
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

/** Nothing where that would not help, or fails: the run goes on with what it has, and tries again before the next request. */
async function* sumUp(
  conversation: UnifiedMessage[],
  contextTokens: number,
  { contextCompression, provider, signal }: AgentLoopConfig,
): AsyncGenerator<AgentEvent, Compression | undefined> {
  const plan = contextCompression && !signal.aborted ? planCompression(conversation) : undefined
  if (!plan) return undefined
  yield { type: 'context_compression_start' }
  try {
    const compression = await compressMessages(plan, provider, {
      ...contextCompression,
      contextTokens,
      signal,
    })
    yield { type: 'context_compressed', ...compression }
    return compression
  } catch (error) {
    if (!signal.aborted) console.error('[Agent Loop] Context compression failed:', error)
    return undefined
  }
}

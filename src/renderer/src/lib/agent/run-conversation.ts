/** What a run has said and done so far, kept within the room that its model has for it. */
import { guessTokens } from '../../base/api/context.ts'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import type { APIProvider } from '../../base/api/provider.ts'
import { requestAnswer } from './agent-request.ts'
import { compressMessages, fillOf, planCompression } from './compression/context-compression.ts'
import { cutAllResults, cutOldResults, LENGTHS } from './compression/cut-results.ts'
import { isTooLong } from './explain-failure.ts'
import type { ModelAnswer } from './model-answer.ts'
import type { AgentEvent, AgentLoopConfig } from './types.ts'

export interface RunConversation {
  add(...messages: UnifiedMessage[]): void
  /** Goes by what the last request has filled. */
  makeRoom(): AsyncGenerator<AgentEvent, void>
  /** Answers as `requestAnswer` does, and again with less where the server finds the conversation too long. */
  ask(): AsyncGenerator<AgentEvent, ModelAnswer | Error | undefined>
}

export function createRunConversation(
  earlier: UnifiedMessage[],
  adapter: APIProvider,
  config: AgentLoopConfig,
): RunConversation {
  const { contextCompression: limits, summaryFocus: focus, provider, signal } = config
  let messages = earlier
  let tokens = limits?.contextTokens ?? 0
  let hasAsked = false

  const request = () => requestAnswer(adapter, messages, config)

  /** Answers whether it has become shorter. One that fails is tried again before the next request. */
  async function* sumUp(isRefused: boolean): AsyncGenerator<AgentEvent, boolean> {
    const plan = limits && planCompression(messages, isRefused ? 0 : tokens)
    if (!plan || signal.aborted) return false
    yield { type: 'context_compression_start' }
    try {
      const options = { ...limits, contextTokens: tokens, focus, signal }
      const compression = await compressMessages(plan, provider, options)
      messages = compression.messages
      tokens = compression.contextTokens
      yield { type: 'context_compressed', ...compression }
      return true
    } catch (error) {
      if (!signal.aborted) console.error('[Agent Loop] Context compression failed:', error)
      return false
    }
  }

  return {
    add(...added) {
      messages = [...messages, ...added]
      tokens += guessTokens(added)
    },

    async *makeRoom() {
      const fill = fillOf(tokens, limits)
      // The first request begins like the last one of the run before, which the server still has in its cache.
      if (fill === 'filling' && hasAsked) messages = cutOldResults(messages)
      if (fill === 'full') yield* sumUp(false)
    },

    async *ask() {
      let answer = yield* request()
      // What the tools have brought since the last count can be more than the model has room for.
      while (isTooLong(answer) && (yield* sumUp(true))) answer = yield* request()
      // Then it is in the latest results, which the summary leaves alone.
      for (const length of limits ? LENGTHS : []) {
        if (!isTooLong(answer)) break
        const cut = cutAllResults(messages, length)
        if (cut === messages) continue
        messages = cut
        answer = yield* request()
      }
      hasAsked = true
      if (answer && !(answer instanceof Error)) tokens = answer.contextTokens || tokens
      return answer
    },
  }
}

/** What a run has said and done so far, kept within the room that its model has for it. */
import { contextOf, guessTokens } from '../../base/api/context.ts'
import { holdsResults, markCut } from '../../base/api/cut-results.ts'
import { isTooLong } from '../../base/api/failure-kind.ts'
import type { TokenUsage, UnifiedMessage } from '../../base/api/messages.ts'
import type { APIProvider } from '../../base/api/provider.ts'
import { makeRoomOfPictures } from '../../base/api/refusals.ts'
import { requestAnswer } from './agent-request.ts'
import { compressMessages, fillOf, planCompression } from './compression/context-compression.ts'
import { cutAllResults, LENGTHS } from './compression/cut-results.ts'
import type { ModelAnswer } from './model-answer.ts'
import type { AgentEvent, AgentLoopConfig } from './types.ts'
import { mergeUsage } from './usage.ts'

const NOTICEABLE = 1.1
const MESSAGES_KEPT = 6
/** Cutting older results must free at least this share of the conversation: all that follows them is charged as new. */
const LEAST_GAIN = 0.1

export interface RunConversation {
  add(...messages: UnifiedMessage[]): void
  /** Cuts older results, or sums the conversation up, depending on how full the last request was. */
  makeRoom(): AsyncGenerator<AgentEvent, void>
  /** Asks as `requestAnswer` does, and again with a shorter conversation where the service finds it too long. */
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
  /** How long the conversation was when it could not be summed up, in tokens. */
  let sizeOfFailure = 0

  const request = () => requestAnswer(adapter, messages, config)

  /**
   * Answers whether the conversation has become shorter. A summary that fails costs as much as any, so the next one is tried
   * only once there is noticeably more to gain.
   */
  async function* sumUp(isRefused: boolean): AsyncGenerator<AgentEvent, boolean> {
    const size = guessTokens(contextOf(messages))
    if (size < sizeOfFailure * NOTICEABLE) return false
    const plan = limits && planCompression(messages, isRefused ? 0 : tokens)
    if (!plan || signal.aborted) return false
    yield { type: 'context_compression_start' }
    let usage: TokenUsage = { inputTokens: 0, outputTokens: 0 }
    try {
      const count = (used: TokenUsage) => {
        usage = mergeUsage(usage, used)
      }
      const options = { ...limits, contextTokens: tokens, focus, signal, count }
      const compression = await compressMessages(plan, provider, options)
      messages = compression.messages
      tokens = compression.contextTokens
      yield { type: 'context_compressed', ...compression }
      return true
    } catch (thrown) {
      if (signal.aborted) return false
      sizeOfFailure = size
      const error = thrown instanceof Error ? thrown : new Error(String(thrown))
      yield { type: 'context_compression_failed', error, usage }
      return false
    }
  }

  /** Cuts older results if that frees much: all that follows them is new to the service. */
  function* cutOlder(): Generator<AgentEvent, void> {
    const at = messages.slice(0, -MESSAGES_KEPT).findLastIndex(holdsResults)
    const message = messages[at]
    if (!message) return
    const marked = messages.with(at, markCut(message))
    const gain = guessTokens(contextOf(messages)) - guessTokens(contextOf(marked))
    if (gain < LEAST_GAIN * tokens) return
    messages = marked
    tokens -= gain
    yield { type: 'results_cut', message: marked[at] ?? message }
  }

  return {
    add(...added) {
      messages = [...messages, ...added]
      tokens += guessTokens(added)
    },

    async *makeRoom() {
      const fill = fillOf(tokens, limits)
      // Results are not cut before the first request: it begins like the last one of the run before, which the service still
      // has in its cache.
      if (fill === 'filling' && hasAsked) yield* cutOlder()
      if (fill === 'full') yield* sumUp(false)
    },

    async *ask() {
      let answer = yield* request()
      // Tool results that came after the last request are only estimated, and may be more than the model has room for.
      while (isTooLong(answer) && (yield* sumUp(true))) answer = yield* request()
      // A summary leaves the latest results as they are. If it was not enough, these are too long, and are cut.
      for (const length of limits ? LENGTHS : []) {
        if (!isTooLong(answer)) break
        const cut = cutAllResults(messages, length)
        if (cut === messages) continue
        messages = cut
        answer = yield* request()
      }
      // Pictures are left out only if shorter results were not enough either, since nobody can read a picture again in
      // parts.
      while (isTooLong(answer)) {
        const change = makeRoomOfPictures(contextOf(messages), provider)
        if (!change) break
        if (typeof change === 'object') yield change
        answer = yield* request()
      }
      hasAsked = true
      if (answer && !(answer instanceof Error)) tokens = answer.contextTokens || tokens
      return answer
    },
  }
}

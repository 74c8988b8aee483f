/** Asks the model for the next step of a run, again where that can help. */
import { EndlessAnswerError } from '../api/answer-limit.ts'
import type { UnifiedMessage } from '../api/messages.ts'
import type { APIProvider } from '../api/provider.ts'
import { type ModelAnswer, readAnswer, startAnswer } from './model-answer.ts'
import type { AgentEvent, AgentLoopConfig } from './types.ts'

const MAX_PROVIDER_RETRIES = 3
const BASE_RETRY_DELAY_MS = 1500

/** What a failed attempt has shown stays on the screen; its calls are never run. */
export async function* requestAnswer(
  adapter: APIProvider,
  conversation: UnifiedMessage[],
  { tools, provider, signal }: AgentLoopConfig,
): AsyncGenerator<AgentEvent, ModelAnswer | 'aborted' | 'error'> {
  for (let attempt = 0; ; attempt++) {
    const answer = startAnswer()
    try {
      yield* readAnswer(adapter.sendMessage(conversation, tools, provider, signal), answer, signal)
      return signal.aborted ? 'aborted' : answer
    } catch (error) {
      if (signal.aborted) return 'aborted'
      const delay = getRetryDelay(error, attempt, answer.hasStreamed)
      if (delay === undefined) {
        yield { type: 'error', error: error instanceof Error ? error : new Error(String(error)) }
        return 'error'
      }
      await waitUnlessAborted(delay, signal)
      if (signal.aborted) return 'aborted'
    }
  }
}

/** Undefined when another attempt would only fail again, or there were enough. */
export function getRetryDelay(error: unknown, attempt: number, hasStreamed: boolean): number | undefined {
  const status = Number(/HTTP\s+(\d{3})/i.exec(String(error))?.[1] ?? 0)
  const isRefused = (status >= 400 && status < 500 && status !== 429) || /No address/.test(String(error))
  if (isRefused || error instanceof EndlessAnswerError || attempt + 1 >= MAX_PROVIDER_RETRIES)
    return undefined
  if (status === 429) return BASE_RETRY_DELAY_MS * 2 ** (attempt + 1)
  return status < 500 && hasStreamed ? BASE_RETRY_DELAY_MS : BASE_RETRY_DELAY_MS * 2 ** attempt
}

function waitUnlessAborted(delay: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer)
      signal.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, delay)
    signal.addEventListener('abort', end)
  })
}

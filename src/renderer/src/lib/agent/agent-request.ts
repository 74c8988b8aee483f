/** Asks the model for the next step of a run, again where that can help. */
import { unlessAborted } from '#shared/unless-aborted.ts'
import { EndlessAnswerError } from '../../base/api/answer-limit.ts'
import { findFailureKind } from '../../base/api/failure-kind.ts'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import type { APIProvider } from '../../base/api/provider.ts'
import type { Failure } from '../../base/api/request-error.ts'
import { limitSilence, SilentServiceError } from '../../base/api/silence-limit.ts'
import { sleep } from '../../base/pause.ts'
import { explainOutOfUse, isOutOfUse } from './explain-failure.ts'
import { awaitAnswer, type ModelAnswer, readAnswer } from './model-answer.ts'
import type { AgentEvent, AgentLoopConfig } from './types.ts'

const MAX_PROVIDER_RETRIES = 3
const BASE_RETRY_DELAY_MS = 1500
/** For runs that nobody watches. The waits add up to some ten minutes, in which a network or a service mostly comes back. */
const PATIENT = { attempts: 11, longestDelayMs: 120_000 }
/** Rate limits count by the minute or by the day. Nobody waits for the next day, so a longer wait ends the run. */
const LONGEST_RETRY_DELAY_MS = 300_000

/**
 * Asks the model, again where that can help. Answers the error when no attempt has succeeded, and nothing when the run was
 * stopped. The calls of a failed attempt are never run.
 */
export async function* requestAnswer(
  adapter: APIProvider,
  conversation: UnifiedMessage[],
  { tools, provider, signal, isUnwatched = false }: AgentLoopConfig,
): AsyncGenerator<AgentEvent, ModelAnswer | Error | undefined> {
  const service = isUnwatched ? limitSilence(adapter) : adapter
  for (let attempt = 0; ; attempt++) {
    // The user may have switched the provider off since the run began.
    if (isOutOfUse(provider)) return new Error(explainOutOfUse(provider))
    const answer = awaitAnswer()
    try {
      yield* readAnswer(service.sendMessage(conversation, tools, provider, signal), answer, { tools, signal })
      return signal.aborted ? undefined : answer
    } catch (thrown) {
      if (signal.aborted) return undefined
      const error = thrown instanceof Error ? thrown : new Error(String(thrown))
      const delay = getRetryDelay(error, attempt, answer.hasStreamed, isUnwatched)
      yield { type: 'attempt_failed', error, ...(delay && { retryAt: Date.now() + delay }) }
      if (delay === undefined) return error
      await unlessAborted(sleep(delay), signal)
      if (signal.aborted) return undefined
    }
  }
}

const LASTING = ['noAddress', 'keyUnreadable', 'noCredit', 'intercepted', 'tooLong']

/** In milliseconds. Undefined when another attempt would only fail again, or when there were enough attempts. */
export function getRetryDelay(
  error: unknown,
  attempt: number,
  hasStreamed: boolean,
  isUnwatched = false,
): number | undefined {
  const failure: Failure = error instanceof Error ? error : { message: String(error) }
  const { status = 0, retryAfterMs = 0 } = failure
  // A status below 400 is refused too: no answer came but a page, such as a network's sign-in, or a refusal that the service
  // reports as a success. Another attempt would bring the same.
  const isRefused = status > 0 && status < 500 && status !== 429 && status !== 408
  // Some services call an empty balance a rate limit.
  const kind = findFailureKind(failure)
  const isLasting = kind !== undefined && LASTING.includes(kind)
  const isFar = retryAfterMs > LONGEST_RETRY_DELAY_MS
  const isEndless = error instanceof EndlessAnswerError || error instanceof SilentServiceError
  const isHopeless = isRefused || isLasting || isFar || isEndless
  // Fewer attempts once an answer has begun, since it has been paid for, and after a time-out, which takes minutes.
  const isPatient = isUnwatched && !hasStreamed && kind !== 'timedOut'
  if (isHopeless || attempt + 1 >= (isPatient ? PATIENT.attempts : MAX_PROVIDER_RETRIES)) return undefined
  const growing = (times: number) => Math.min(BASE_RETRY_DELAY_MS * 2 ** times, PATIENT.longestDelayMs)
  // A request that comes earlier than the service asked for is refused again, and some services then count anew.
  if (status === 429) return Math.max(retryAfterMs, growing(attempt + 1))
  if (status >= 500) return Math.max(retryAfterMs, growing(attempt))
  return hasStreamed ? BASE_RETRY_DELAY_MS : growing(attempt)
}

/** What the wire formats share in building a request and sending it. */
import { fitPictures } from './fitted-pictures.ts'
import type { CutOff, TokenUsage, UnifiedMessage } from './messages.ts'
import type { ProviderConfig, StreamEvent } from './provider.ts'
import { refuseLimit } from './refused-limits.ts'
import { refusePictures } from './refused-pictures.ts'
import { refuseReasoning } from './refused-reasoning.ts'
import { refuseTemperature } from './refused-temperature.ts'
import { refuseTurns } from './refused-turns.ts'
import type { ModelRequest } from './request-body.ts'
import { describeRequest } from './request-debug.ts'
import { isRefusal } from './request-error.ts'
import type { ServerSentEvent } from './server-sent-events.ts'
import { ApiStreamError, ipcStreamRequest } from './stream-request.ts'
import { type RequestClock, startClock } from './timing.ts'

/**
 * The address that the paths of a format are added to; empty where the user has yet to enter it. The standard one is
 * the company's that made the format, and a key for another service must not go there.
 */
export function baseAddress(
  { baseUrl, providerBuiltinId: builtinId }: ProviderConfig,
  standard: { builtinId: string; address: string },
): string {
  const fallback = !builtinId || builtinId === standard.builtinId ? standard.address : ''
  return (baseUrl?.trim() || fallback).replace(/[\s/]+$/, '')
}

/** Gives nothing at its end when the server has reported a failure. */
export type AnswerReader = AsyncGenerator<StreamEvent, AnswerEnd | undefined>

export interface AnswerEnd {
  /** The answer had begun, and stopped in the middle. */
  isBrokenOff: boolean
  /** In the server's own word. */
  stopReason: string | undefined
  usage: TokenUsage | undefined
}

const CUTS: [CutOff, RegExp][] = [
  ['length', /length|max_(output_)?tokens|context_window/i],
  ['filter', /filter|refusal|sensitive|safety|prohibited/i],
]
/** Some servers end an answer like this when they could not go on. */
const FAILED = /error|insufficient/i

/** Builds the request again, and sends it once more, when the server refuses a part that it can do without. */
export async function* sendRequest(
  messages: UnifiedMessage[],
  buildRequest: () => ModelRequest,
  readAnswer: (events: AsyncIterable<ServerSentEvent>, clock: RequestClock) => AnswerReader,
  signal = new AbortController().signal,
): AsyncGenerator<StreamEvent, void> {
  await fitPictures(messages, signal)
  const clock = startClock()
  while (true) {
    const request = buildRequest()
    if (request.url.startsWith('/'))
      throw new ApiStreamError({ message: 'No address' }, describeRequest(request))
    yield { type: 'request_debug', debugInfo: describeRequest(request) }
    // The stream itself looks only at an abort that comes after its start.
    if (signal.aborted) return
    try {
      const end = yield* readAnswer(ipcStreamRequest(request, signal), clock)
      // An abort looks like an answer that broke off, and is no failure.
      if (!end || signal.aborted) return
      const { isBrokenOff, stopReason = '', usage } = end
      if (isBrokenOff || FAILED.test(stopReason)) {
        yield { type: 'error', error: { type: 'broken_off', message: 'The answer broke off' } }
        return
      }
      const cutOff = CUTS.find(([, words]) => words.test(stopReason))?.[0]
      const timing = clock.read(usage?.outputTokens ?? 0)
      yield { type: 'message_end', ...(cutOff && { cutOff }), ...(usage && { usage }), timing }
      return
    } catch (error) {
      if (!(error instanceof ApiStreamError)) throw error
      const mayHelp =
        refuseLimit(messages, request.body, error) ||
        refuseTemperature(request.body, error) ||
        refuseReasoning(messages, request.body, error) ||
        refusePictures(messages, error) ||
        refuseTurns(error)
      if (!mayHelp && !(isRefusal(error) && differ(request, buildRequest()))) throw error
    }
  }
}

/** By now: another request to the same model may have met the same refusal a moment earlier. */
const differ = (...requests: ModelRequest[]) =>
  new Set(requests.map(({ body }) => JSON.stringify(body.value))).size > 1

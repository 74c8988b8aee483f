/** What the wire formats share in building a request and sending it. */
import type { UnifiedMessage } from './messages.ts'
import type { ProviderConfig, StreamEvent } from './provider.ts'
import { refusePictures } from './refused-pictures.ts'
import { refuseReasoning } from './refused-reasoning.ts'
import { refuseTemperature } from './refused-temperature.ts'
import { refuseAdjacentTurns } from './refused-turns.ts'
import { describeRequest } from './request-debug.ts'
import type { ServerSentEvent } from './server-sent-events.ts'
import { ApiStreamError, ipcStreamRequest, type ModelRequest } from './stream-request.ts'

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

/** Gives at its end whether the answer had begun and stopped in the middle. */
export type AnswerReader = AsyncGenerator<StreamEvent, { isBrokenOff: boolean }>

/** Builds the request again, and sends it once more, when the server refuses a part that it can do without. */
export async function* sendRequest(
  messages: UnifiedMessage[],
  buildRequest: () => ModelRequest,
  readAnswer: (events: AsyncIterable<ServerSentEvent>) => AnswerReader,
  signal?: AbortSignal,
): AsyncGenerator<StreamEvent, void> {
  while (true) {
    const request = buildRequest()
    if (request.url.startsWith('/')) throw new ApiStreamError('No address', describeRequest(request))
    yield { type: 'request_debug', debugInfo: describeRequest(request) }
    // The stream itself looks only at an abort that comes after its start.
    if (signal?.aborted) return
    try {
      const { isBrokenOff } = yield* readAnswer(ipcStreamRequest(request, signal))
      // An abort looks the same, and is no failure.
      if (isBrokenOff && !signal?.aborted)
        yield { type: 'error', error: { type: 'broken_off', message: 'The answer broke off' } }
      return
    } catch (error) {
      if (!(error instanceof ApiStreamError)) throw error
      const { message } = error
      const isRefused =
        refuseTemperature(request.body, message) ||
        refuseReasoning(messages, message) ||
        refusePictures(messages, message) ||
        refuseAdjacentTurns(message)
      if (!isRefused) throw error
    }
  }
}

/** What the wire formats share in building a request and sending it. */
import { describeRequest } from '../ipc/request-debug.ts'
import type { ServerSentEvent } from '../ipc/server-sent-events.ts'
import { ipcStreamRequest, type ModelRequest } from '../ipc/stream-request.ts'
import type { StreamEvent } from './provider.ts'

/** The address that the paths of a format are added to. */
export function baseAddress(given: string | undefined, standard: string): string {
  return (given?.trim() || standard).replace(/[\s/]+$/, '')
}

export async function* sendRequest(
  request: ModelRequest,
  signal: AbortSignal | undefined,
  readAnswer: (events: AsyncIterable<ServerSentEvent>) => AsyncIterable<StreamEvent>,
): AsyncGenerator<StreamEvent, void> {
  yield { type: 'request_debug', debugInfo: describeRequest(request) }
  // The stream itself looks only at an abort that comes after its start.
  if (signal?.aborted) return
  yield* readAnswer(ipcStreamRequest(request, signal))
}

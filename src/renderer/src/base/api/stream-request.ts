/** A streamed request to a model server, made by the host, as a stream of events to pull. */
import { nanoid } from 'nanoid'
import { ipcClient } from '../ipc/ipc-client.ts'
import { nextTask } from '../pause.ts'
import { EndlessAnswerError } from './answer-limit.ts'
import type { RequestDebugInfo } from './provider.ts'
import type { ModelRequest } from './request-body.ts'
import { describeRequest } from './request-debug.ts'
import { type Failure, RequestError } from './request-error.ts'
import { createEventReader, type ServerSentEvent } from './server-sent-events.ts'

export class ApiStreamError extends RequestError {
  override readonly name = 'ApiStreamError'
  readonly debugInfo: RequestDebugInfo
  constructor({ message, status, retryAfterMs, words }: Failure, debugInfo: RequestDebugInfo) {
    super(message, status, retryAfterMs, words)
    this.debugInfo = debugInfo
  }
}

const EXCERPT_LENGTH = 500

/** A mistyped address often answers with a web page, and some servers report a refusal as a success. */
const isNoStream = (text: string) => /^\s*[<{]/.test(text)

type Item = { text: string } | { end: true } | { failure: Failure }

/**
 * An abort ends the stream as if the answer had ended there. A signal that was aborted before is not looked at. When the
 * caller stops reading, the request goes on to its own end, which for a finished answer comes at once.
 */
export async function* ipcStreamRequest(
  request: ModelRequest,
  signal?: AbortSignal,
): AsyncGenerator<ServerSentEvent, void> {
  const requestId = nanoid()
  const items: Item[] = []
  let wake: () => void = () => undefined
  const put = (item: Item) => {
    items.push(item)
    wake()
  }
  const abort = () => {
    ipcClient.send('ApiProxy.abortStream', { requestId })
    put({ end: true })
  }
  const subscriptions = [
    ipcClient.on('ApiProxy.streamChunk', (event) => {
      if (event.requestId === requestId) put({ text: event.data })
    }),
    ipcClient.on('ApiProxy.streamEnd', (event) => {
      if (event.requestId === requestId) put({ end: true })
    }),
    ipcClient.on('ApiProxy.streamError', (event) => {
      if (event.requestId === requestId) {
        const { error: message, status, retryAfterMs, words } = event
        put({ failure: { message, status, retryAfterMs, words } })
      }
    }),
  ]
  signal?.addEventListener('abort', abort, { once: true })
  for (const piece of request.body.write(requestId)) {
    if (piece.requestId === requestId) ipcClient.send('ApiProxy.startStream', { ...request, ...piece })
    else {
      ipcClient.send('ApiProxy.keepBody', piece)
      // The window can draw between two pieces of the body.
      await nextTask()
      if (signal?.aborted) break
    }
  }

  const reader = createEventReader()
  let sawEvent = false
  let beginning = ''
  try {
    while (true) {
      if (!items.length) await new Promise<void>((resolve) => (wake = resolve))
      for (const item of items.splice(0)) {
        if ('failure' in item) throw new ApiStreamError(item.failure, describeRequest(request))
        const events = 'text' in item ? reader.read(item.text) : reader.end()
        if (events.length && !sawEvent) request.body.arrived()
        sawEvent ||= events.length > 0
        yield* events
        if ('text' in item) {
          if (!sawEvent) beginning = (beginning + item.text).slice(0, EXCERPT_LENGTH)
          continue
        }
        if (!sawEvent && !signal?.aborted && isNoStream(beginning))
          throw new ApiStreamError({ message: beginning.trim(), status: 200 }, describeRequest(request))
        return
      }
    }
  } catch (error) {
    // The host would go on receiving an endless answer if it were not told to stop.
    if (error instanceof EndlessAnswerError) abort()
    throw error
  } finally {
    for (const unsubscribe of subscriptions) unsubscribe()
    signal?.removeEventListener('abort', abort)
  }
}

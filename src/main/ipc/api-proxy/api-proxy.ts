/** Every request to a model provider leaves through here: answered whole, or streamed piece by piece. */
import type { Host } from '../../host.ts'
import { keepBody } from './kept-bodies.ts'
import { requestOnce } from './request-once.ts'
import { streamRequest } from './stream-request.ts'

export function registerApiProxyHandlers({ channel }: Host): void {
  const running = new Map<string, AbortController>()
  // Requests end with their page, since an answer that nobody receives would go on costing money. The error is for a page
  // whose connection only broke: it comes back, and would wait for the rest for ever.
  channel.onPageLeft(() => {
    for (const [requestId, abort] of running) {
      abort.abort()
      const error = 'The connection to the application was interrupted.'
      channel.emit('ApiProxy.streamError', { requestId, error, words: { reason: 'brokeOff' } })
    }
  })

  channel.serve('ApiProxy', {
    request: requestOnce,
    keepBody,

    startStream(request) {
      const abort = new AbortController()
      running.set(request.requestId, abort)
      void streamRequest(request, channel, abort).finally(() => running.delete(request.requestId))
    },

    // Aborting a request that has just ended is not an error: the user clicked a moment late.
    abortStream: ({ requestId }) => running.get(requestId)?.abort(),
  })
}

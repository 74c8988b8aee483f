/**
 * A service, or a gateway in front of it, may keep the line open with signs of life and never answer. A user in front of the
 * window stops it then. Where nobody watches, the request is hung up here.
 */
import type { APIProvider } from './provider.ts'
import { RequestError } from './request-error.ts'

/** No model thinks for so long without a sign of it, nor does one on the user's own machine read for so long. */
export const LONGEST_SILENCE_MS = 3_600_000

export class SilentServiceError extends RequestError {
  override readonly name = 'SilentServiceError'
  constructor() {
    super('', undefined, undefined, { reason: 'timedOut' })
  }
}

export function limitSilence(provider: APIProvider): APIProvider {
  return {
    ...provider,
    async *sendMessage(messages, tools, config, signal) {
      const hangUp = new AbortController()
      const stop = signal ? AbortSignal.any([signal, hangUp.signal]) : hangUp.signal
      const listen = () => setTimeout(() => hangUp.abort(), LONGEST_SILENCE_MS)
      let silence = listen()
      try {
        for await (const event of provider.sendMessage(messages, tools, config, stop)) {
          clearTimeout(silence)
          yield event
          silence = listen()
        }
      } catch (error) {
        if (!hangUp.signal.aborted) throw error
      } finally {
        clearTimeout(silence)
      }
      if (hangUp.signal.aborted) throw new SilentServiceError()
    },
  }
}

/**
 * A provider whose access token is renewed before it expires, or when the service refuses it: a run sends hundreds of
 * requests, and the sign-in may end between two of them.
 */
import type { APIProvider, ProviderConfig } from '../../base/api/provider.ts'
import { createProvider } from '../../base/api/registry.ts'
import { ApiStreamError } from '../../base/api/stream-request.ts'
import { keepSignedIn, renewRefusedToken } from './provider-auth.ts'

export function createSignedInProvider(config: Pick<ProviderConfig, 'type'>): APIProvider {
  const provider = createProvider(config)
  return {
    ...provider,
    async *sendMessage(messages, tools, config, signal) {
      const ask = (apiKey: string) => provider.sendMessage(messages, tools, { ...config, apiKey }, signal)
      const { providerId = '', apiKey } = config
      const token = (await keepSignedIn(providerId)) ?? apiKey
      try {
        yield* ask(token)
      } catch (error) {
        const isRefused = error instanceof ApiStreamError && error.status === 401
        const renewed = isRefused ? await renewRefusedToken(providerId, token) : undefined
        if (renewed === undefined) throw error
        yield* ask(renewed)
      }
    },
  }
}

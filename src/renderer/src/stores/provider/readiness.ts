/** Whether a provider can answer, as far as its record tells. */
import type { AuthMode, ProviderRecord } from './records.ts'
import { resolveProviderAddress } from './request-config.ts'

/**
 * What keeps a provider from answering. "provider" means that nobody has set it up; an `AuthMode`, that the key or sign-in
 * of this kind is missing.
 */
export type Lack = 'provider' | 'address' | AuthMode | 'models'

export function findLack(provider: ProviderRecord | null): Lack | undefined {
  if (!provider) return 'provider'
  const { authMode = 'apiKey', models } = provider
  if (!hasAddress(provider)) return isSignedIn(provider) ? 'address' : 'provider'
  if (!isSignedIn(provider)) return authMode
  return models.length ? undefined : 'models'
}

export const canAnswer = (provider: ProviderRecord) => findLack(provider) === undefined

export function isSignedIn({
  authMode = 'apiKey',
  requiresApiKey,
  apiKey,
  oauth,
  channel,
}: ProviderRecord): boolean {
  if (authMode === 'apiKey') return requiresApiKey === false || apiKey !== ''
  return Boolean((authMode === 'oauth' ? oauth : channel)?.accessToken)
}

/** A provider that the user has added himself needs no address: without one, the company that made its format is asked. */
export function hasAddress(provider: ProviderRecord): boolean {
  const address = resolveProviderAddress(provider)
  return address ? isWebAddress(address) && isKnownAddress(address) : !provider.builtinId
}

export function isWebAddress(text: string): boolean {
  const url = URL.parse(text.trim())
  return url !== null && /^https?:$/.test(url.protocol)
}

/** ".example" stands for an address that nobody knows: such a preset leaves it to the user. */
export const isKnownAddress = (address: string) => !URL.parse(address.trim())?.hostname.endsWith('.example')

/** What can never stand in a key: blanks, the dots of a shortened one, and the quotation marks that were copied with it. */
export const isBrokenKey = (apiKey: string) => !/^[!-~]*$/.test(apiKey) || /["']/.test(apiKey)

/** Whether a provider can be asked, as far as its record tells. */
import type { ProviderRecord } from '../../../stores/provider/records.ts'
import { resolveProviderAddress } from '../../../stores/provider/request-config.ts'

export function authReadyForUi({
  authMode = 'apiKey',
  requiresApiKey,
  apiKey,
  oauth,
  channel,
}: ProviderRecord) {
  if (authMode === 'apiKey') return requiresApiKey === false || apiKey !== ''
  return Boolean((authMode === 'oauth' ? oauth : channel)?.accessToken)
}

/** What can never stand in a key: blanks, and the dots of a shortened one. */
export const isBrokenKey = (apiKey: string) => !/^[!-~]*$/.test(apiKey)

export function isWebAddress(text: string): boolean {
  const url = URL.parse(text.trim())
  return url !== null && /^https?:$/.test(url.protocol)
}

/** ".example" stands for an address that nobody knows: such a preset leaves it to the user. */
export const isKnownAddress = (address: string) => !URL.parse(address.trim())?.hostname.endsWith('.example')

export const canAnswer = (provider: ProviderRecord) =>
  authReadyForUi(provider) && isKnownAddress(resolveProviderAddress(provider))

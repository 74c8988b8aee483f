/** Where the requests to a provider go, by the address that its user has entered or copied from its documentation. */
import type { ProviderConfig } from './provider.ts'

/**
 * The address that the paths of a format are added to; empty where the user has yet to enter it. The standard one is
 * the company's that made the format, and a key for another service must not go there.
 */
export function baseAddress(
  { baseUrl, providerBuiltinId: builtinId }: Pick<ProviderConfig, 'baseUrl' | 'providerBuiltinId'>,
  standard: { builtinId: string; address: string },
): string {
  const fallback = !builtinId || builtinId === standard.builtinId ? standard.address : ''
  return (baseUrl?.trim() || fallback).replace(/[\s/]+$/, '')
}

/** Puts a path behind the address, in front of the query that some have. */
export function extendAddress(base: string, path: string): string {
  const [address, query] = base.split('?')
  return `${address}${path}${query ? `?${query}` : ''}`
}

const OPERATION = /\/(chat\/completions|responses)\/?(?=\?|$)/i
const AZURE = /^https?:\/\/[^/?]+\.azure\.com[^/?]*/i
const DEPLOYMENT = /\/openai\/deployments\/[^/?]+/i
/** Azure's older routes refuse requests without a version. */
const AZURE_VERSION = 'api-version=2024-10-21'

/** The address of an operation such as "/chat/completions". The user's own address may already end in one. */
export function operationUrl(base: string, operation: string): string {
  const address = base.replace(OPERATION, '')
  const [path = '', query] = address.split('?')
  const azure = AZURE.exec(base)?.[0]
  if (azure) {
    const deployment = DEPLOYMENT.exec(path)?.[0]
    // The address of an Azure deployment serves only `/chat/completions`. Anything else goes below `/openai/v1`, unless the
    // address already ends in "/v1" or "/models".
    if (deployment && operation === '/chat/completions')
      return `${azure}${deployment}${operation}?${query || AZURE_VERSION}`
    if (deployment || !/\/v1$|\/models$/i.test(path)) return `${azure}/openai/v1${operation}`
  }
  return extendAddress(address, operation)
}

/** Azure's older routes want the key in a header of their own. */
export const keyHeaders = (url: string, apiKey: string): Record<string, string> =>
  AZURE.test(url) && url.includes('api-version=')
    ? { 'api-key': apiKey }
    : { Authorization: `Bearer ${apiKey}` }

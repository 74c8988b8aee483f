/** A request as developer mode shows it beside its answer. */
import { hideUrlSecrets, isSecretName } from '#shared/url-secrets.ts'
import type { RequestDebugInfo } from './provider.ts'
import type { ModelRequest } from './request-body.ts'

export function describeRequest({ url, method, headers, body }: ModelRequest): RequestDebugInfo {
  return {
    url: hideUrlSecrets(url, '****'),
    method,
    headers: maskHeaders(headers),
    content: body.value,
    // The JSON text is written only when somebody reads it.
    get body() {
      return JSON.stringify(body.value)
    },
    timestamp: Date.now(),
  }
}

export function maskHeaders(headers: Record<string, string>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(headers).map(([name, value]) => [name, isSecretName(name) ? mask(value) : value]),
  )
}

const mask = (value: string) => (value.length > 8 ? `${value.slice(0, 4)}****${value.slice(-4)}` : '****')

/** Only one request is kept in the whole application, since its body can hold megabytes of pictures. */
let last: { messageId: string; info: RequestDebugInfo } | undefined

export function setLastDebugInfo(messageId: string, info: RequestDebugInfo): void {
  last = { messageId, info }
}

export function getLastDebugInfo(messageId: string): RequestDebugInfo | undefined {
  return last?.messageId === messageId ? last.info : undefined
}

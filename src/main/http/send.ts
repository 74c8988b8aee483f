/** One HTTP exchange with a server, by either of the two roads there. */
import tls from 'node:tls'
import { sendDirectly } from './direct.ts'
import type { HttpResponse, Limits, OutgoingRequest } from './exchange.ts'
import { sendBySystemProxy } from './system-proxy.ts'

export async function send(request: OutgoingRequest, limits: Limits): Promise<HttpResponse> {
  const exchange = () =>
    request.useSystemProxy ? sendBySystemProxy(request, limits) : sendDirectly(request, limits)
  try {
    return await exchange()
  } catch (error) {
    if (!isUntrusted(error)) throw error
    trustSystemCertificates()
    return exchange()
  }
}

const isUntrusted = (error: unknown) =>
  /^(SELF_SIGNED_CERT_IN_CHAIN|DEPTH_ZERO_SELF_SIGNED_CERT|UNABLE_TO_\w+)$/.test(
    (error as NodeJS.ErrnoException).code ?? '',
  )

let trustsSystem = false

/**
 * Companies that inspect their traffic sign it with a certificate that only the system knows. Reading the
 * system's takes a tenth of a second, so it waits until one is missing.
 */
function trustSystemCertificates(): void {
  if (trustsSystem) return
  trustsSystem = true
  tls.setDefaultCACertificates([...tls.getCACertificates('default'), ...tls.getCACertificates('system')])
}

/** Sends a request to a server, straight or by the system's proxy, and gives its answer. */
import { withSystemCertificates } from './certificates.ts'
import { decompress } from './decompress.ts'
import { sendDirectly } from './direct.ts'
import type { HttpResponse, Limits, OutgoingRequest } from './exchange.ts'
import { sendBySystemProxy } from './system-proxy.ts'

export const send = (request: OutgoingRequest, limits: Limits): Promise<HttpResponse> =>
  withSystemCertificates(() =>
    request.useSystemProxy ? sendBySystemProxy(request, limits) : sendDirectly(request, limits),
  ).then(decompress)

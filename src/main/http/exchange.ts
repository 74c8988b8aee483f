/** What requests have in common, whether they go straight to a server or by the system's proxy. */
import type { IncomingHttpHeaders } from 'node:http'
import type { LookupFunction } from 'node:net'
import type { Readable } from 'node:stream'
import type { HttpRequest } from '#shared/services/api-proxy.ts'

export interface OutgoingRequest extends Omit<HttpRequest, 'body'> {
  body?: HttpRequest['body'] | Uint8Array[]
}

export interface HttpResponse {
  statusCode: number
  headers: IncomingHttpHeaders
  body: Readable
}

export interface Limits {
  signal: AbortSignal
  /** The connection may be silent for this long from its start to the end of the body; 0: for ever. */
  silenceMs: number
  onSilence(): void
  /** Looks up the server's name, in place of the system or a proxy. */
  lookup?: LookupFunction | undefined
  /** Called before the request fails when there was no connection yet, so that the server has got nothing of it. */
  onUnsent?(): void
  /** Sends the request over a new connection: whether a kept one still reaches the server shows only when it is too late. */
  isAlone?: boolean
}

/** The limits of a request that is given up once its server has said nothing for so long; `silence` has aborted then. */
export function limitSilence(silenceMs: number, signal?: AbortSignal) {
  const given = new AbortController()
  const silence = given.signal
  const limits: Limits = {
    signal: signal ? AbortSignal.any([silence, signal]) : silence,
    silenceMs,
    onSilence: () => given.abort(),
  }
  return { limits, silence }
}

/** Nothing when there is no body. */
export function piecesOf({ body }: OutgoingRequest): Uint8Array[] {
  if (!body?.length) return []
  if (typeof body === 'string') return [Buffer.from(body)]
  return Array.isArray(body) ? body : [body]
}

export const sizeOf = (pieces: Uint8Array[]) => pieces.reduce((sum, { byteLength }) => sum + byteLength, 0)

/** What both roads to a server have in common. */
import type { IncomingHttpHeaders } from 'node:http'
import type { Readable } from 'node:stream'

export interface HttpResponse {
  statusCode: number
  headers: IncomingHttpHeaders
  body: Readable
}

export interface Limits {
  signal: AbortSignal
  /** A direct connection may be silent for this long from its start to the end of the body; 0: for ever. */
  silenceMs: number
  onSilence(): void
}

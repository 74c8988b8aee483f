import type { ServerResponse } from 'node:http'
import { pipeline, type Readable } from 'node:stream'

/** A page that reloads and a player that jumps ahead hang up at any moment, which is no failure. */
export function sendStream(open: () => Readable, response: ServerResponse): void {
  if (!response.destroyed) pipeline(open(), response, () => undefined)
}

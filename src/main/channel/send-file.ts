import { createReadStream } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { pipeline } from 'node:stream'

/** A page that reloads and a player that jumps ahead hang up at any moment, which is no failure. */
export function sendFile(
  path: string,
  response: ServerResponse,
  range: { start?: number; end?: number } = {},
): void {
  if (!response.destroyed) pipeline(createReadStream(path, range), response, () => undefined)
}

/**
 * What each agent knows of the files that it has read or written whole. A file that somebody has changed since, be it
 * another agent of the same session, must not be written over from that knowledge.
 */

import { cutIntoPieces, HASHED_LENGTH } from '#shared/text-pieces.ts'
import { normalizePath } from './tool-paths.ts'
import type { ToolContext } from './tool-types.ts'

/** By agent and path, the oldest first. */
const hashes = new Map<string, string>()
const MOST_FILES = 2000

/** In the form in which a write names the text that it replaces. */
export async function hashText(text: string): Promise<string> {
  const encoder = new TextEncoder()
  // One room for all pieces: new memory for a long text would hold up the page.
  const room = new Uint8Array(Math.min(text.length, HASHED_LENGTH + 1) * 3)
  let hashes = ''
  for (const piece of cutIntoPieces(text, HASHED_LENGTH)) {
    const { written } = encoder.encodeInto(piece, room)
    const hash = await crypto.subtle.digest('SHA-256', room.subarray(0, written))
    for (const byte of new Uint8Array(hash)) hashes += byte.toString(16).padStart(2, '0')
  }
  return hashes
}

export function getKnownHash(context: ToolContext, path: string): string | undefined {
  return hashes.get(keyOf(context, path))
}

export function setKnownHash(context: ToolContext, path: string, hash: string): void {
  const key = keyOf(context, path)
  hashes.delete(key)
  hashes.set(key, hash)
  const [oldest] = hashes.keys()
  if (hashes.size > MOST_FILES && oldest !== undefined) hashes.delete(oldest)
}

function keyOf({ sessionId, teammate, subAgent }: ToolContext, path: string): string {
  return [sessionId, teammate?.id, subAgent, normalizePath(path)].join('\n')
}

/**
 * What each agent knows of the files that it has read or written whole. A file that somebody has changed since, be it
 * another agent of the same session, must not be written over from that knowledge.
 */
import { forgetOldest } from '#shared/forget-oldest.ts'
import { normalizePath } from './tool-paths.ts'
import type { ToolContext } from './tool-types.ts'

/** Stands for a file that was read only in part, in place of its hash. */
export const IN_PART = ''

/** The hashes of the known texts, by agent and path, the oldest first. */
const hashes = new Map<string, string>()
const MOST_FILES = 2000

export function getKnownHash(context: ToolContext, path: string): string | undefined {
  return hashes.get(keyOf(context, path))
}

export function setKnownHash(context: ToolContext, path: string, hash: string): void {
  const key = keyOf(context, path)
  hashes.delete(key)
  hashes.set(key, hash)
  forgetOldest(hashes, MOST_FILES)
}

function keyOf({ sessionId, teammate, subAgent, sshConnectionId }: ToolContext, path: string): string {
  return [sessionId, teammate?.id, subAgent, sshConnectionId, normalizePath(path)].join('\n')
}

/** What a command in the background prints, in a file: whoever has started it can read on there. */
import { randomUUID } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { FollowedProcess } from './start-command.ts'

/** A server may print for weeks. */
const LONGEST = 20_000_000
const BEGUN_ANEW = '[What stood here before is gone: the file had grown too long.]\n'

export const nameLog = (): string => join(tmpdir(), `zenthari-${randomUUID().slice(0, 8)}.log`)

/** Answers the function that ends it. */
export function logOutput(path: string, { stdout, stderr }: FollowedProcess): () => void {
  // Others on this machine may not read along.
  const open = () =>
    createWriteStream(path, { mode: 0o600 }).on('error', (error) =>
      console.error('[ProcessManager] The output is not kept:', error),
    )
  let file = open()
  let length = 0
  const add = (text: string) => {
    length += text.length
    if (length > LONGEST) {
      file.end()
      file = open()
      length = text.length
      file.write(BEGUN_ANEW)
    }
    file.write(text)
  }
  for (const stream of [stdout, stderr]) stream?.on('data', add)
  return () => {
    for (const stream of [stdout, stderr]) stream?.off('data', add)
    file.end()
  }
}

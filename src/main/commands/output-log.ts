/** What a command in the background prints, in a file: whoever has started it can read on there. */
import { createWriteStream, existsSync } from 'node:fs'
import { join } from 'node:path'
import { withoutControls } from '#shared/without-controls.ts'
import { makeTemporaryFolder } from '../temporary-folder.ts'
import type { FollowedProcess } from './start-command.ts'

/** A server may print for weeks. A file that has grown this long begins anew. */
const LONGEST = 20_000_000
const BEGUN_ANEW = '[What stood here before is gone: the file had grown too long.]\n'

let folder: string | undefined
let count = 0

/** Undefined where the disk has no room: the command runs all the same. */
export async function nameLog(): Promise<string | undefined> {
  try {
    // The folder may be gone: some systems remove temporary folders that nobody has touched for a few days.
    if (!folder || !existsSync(folder)) folder = await makeTemporaryFolder('zenthari-commands')
    return join(folder, `${++count}.log`)
  } catch (error) {
    console.error('[ProcessManager] The output is not kept:', error)
    return undefined
  }
}

/** Answers the function that stops the log. */
export function logOutput(path: string, { stdout, stderr }: FollowedProcess): () => void {
  const open = () =>
    createWriteStream(path).on('error', (error) =>
      console.error('[ProcessManager] The output is not kept:', error),
    )
  let file = open()
  let length = 0
  const add = (printed: string) => {
    const text = withoutControls(printed)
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

/**
 * Servers that are made for storage often show their files with another root than their commands have: a path is then another
 * folder for the one than for the other, or none.
 */
import { randomBytes } from 'node:crypto'
import { posix } from 'node:path'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import { unlessMissing } from '../unless-missing.ts'
import { isLost } from './failure.ts'
import { oncePerLine } from './once-per-line.ts'
import { runScript } from './run-script.ts'
import type { Server } from './server.ts'

type Answer = 'yes' | 'no' | 'unknown'

/** Whether its commands find the folders that its file service shows, under the same paths. */
const sharesFolders = oncePerLine(ask)

/** For what commands do better, and can be done without them. A line on which they were refused is not asked again. */
export const canUseCommands = oncePerLine(async (server) => {
  try {
    return (await sharesFolders(server)) === 'yes'
  } catch (error) {
    if (isLost(error)) throw error
    return false
  }
})

/** Before a command gets a path. */
export async function expectSharedFolders(server: Server, signal: AbortSignal): Promise<void> {
  const answer = await unlessAborted(sharesFolders(server), signal)
  signal.throwIfAborted()
  if (answer !== 'no') return
  const reason =
    'Commands on this server see other folders than its file service (SFTP), and this needs both.'
  throw Object.assign(new Error(reason), { words: { reason: 'otherFolders' } })
}

/** The one makes a folder, and the other looks for it. */
async function ask(server: Server): Promise<Answer> {
  const disk = await server.disk()
  const name = `.zenthari-${randomBytes(6).toString('hex')}`
  let sign = posix.join(await disk.find('~'), name)
  const refusal = await disk.mkdir(sign).catch(() => {
    sign = `/tmp/${name}`
    return disk.mkdir(sign).catch((error) => error)
  })
  // Whoever may write nowhere, not even there, may well be in a root of its own.
  if (refusal?.code === 'EACCES') return 'unknown'
  // A full disk takes no folder, and is no other one for that. Only a root of its own has no such place.
  if (refusal && refusal.code !== 'ENOENT') return 'yes'
  let found = ''
  let failure: unknown
  try {
    await runScript(server, `[ -d ${quoteForShell(sign)} ] && echo found; :`, {
      onOutput: (text) => {
        found += text
      },
    })
    return found ? 'yes' : 'no'
  } catch (error) {
    failure = error
    throw error
  } finally {
    await server.cleanUp(failure, async () => (await server.disk()).rmdir(sign).catch(unlessMissing))
  }
}

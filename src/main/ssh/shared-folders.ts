/**
 * Servers that are made for storage often show their files with another root than their commands have. The same path is then
 * another folder for commands, or none.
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

/**
 * Whether to use a command for what SFTP can also do, only slower. A line on which commands were refused is not asked again.
 */
export const canUseCommands = oncePerLine(async (server) => {
  try {
    return (await sharesFolders(server)) === 'yes'
  } catch (error) {
    if (isLost(error)) throw error
    return false
  }
})

/** Called before a command gets a path. Fails when commands see other folders. */
export async function expectSharedFolders(server: Server, signal: AbortSignal): Promise<void> {
  const answer = await unlessAborted(sharesFolders(server), signal)
  signal.throwIfAborted()
  if (answer !== 'no') return
  const reason =
    'Commands on this server see other folders than its file service (SFTP), and this needs both.'
  throw Object.assign(new Error(reason), { words: { reason: 'otherFolders' } })
}

/** The file service makes a folder, and a command looks for it. */
async function ask(server: Server): Promise<Answer> {
  const disk = await server.disk()
  const name = `.zenthari-${randomBytes(6).toString('hex')}`
  let sign = posix.join(await disk.find('~'), name)
  const refusal = await disk.mkdir(sign).catch(() => {
    sign = `/tmp/${name}`
    return disk.mkdir(sign).catch((error) => error)
  })
  // A user who may not even write to `/tmp` may well be in a root of their own.
  if (refusal?.code === 'EACCES') return 'unknown'
  // A full disk also refuses the folder, which does not mean another root. Only without a `/tmp` there is one.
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

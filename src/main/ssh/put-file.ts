/**
 * Writes a whole file on a server in one step: beside its place and then into it, so that a lost line or a full disk
 * leaves what was there. Links, owner and permissions stay as they were.
 */
import { randomBytes } from 'node:crypto'
import { posix } from 'node:path'
import type { Stats } from 'ssh2'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import { followLinks } from '../real-path.ts'
import { unlessMissing } from '../unless-missing.ts'
import type { Disk } from './disk.ts'
import { makeFolder } from './make-folder.ts'
import { type Content, writePieces } from './pieces.ts'
import { runScript } from './run-script.ts'
import type { Server } from './server.ts'

/** Twelve letters and digits follow. */
export const DRAFT_PREFIX = '.zenthari-'

interface PutOptions {
  /** Fails with the code EEXIST when something of this name is there. */
  isNew?: boolean | undefined
  /** Of a file that was not there. */
  mode?: number | undefined
  onWritten?: ((length: number) => void) | undefined
  /** Over another line, for a content that is large. */
  disk?: Disk
}

/** The content may be read a second time. */
export async function putFile(
  server: Server,
  path: string,
  content: Content,
  options: PutOptions = {},
): Promise<void> {
  const disk = options.disk ?? (await server.disk())
  const target = options.isNew ? path : await followLinks(path, disk, posix)
  const old = options.isNew ? null : await disk.stat(target).catch(unlessMissing)
  if (old && !old.isFile()) throw new Error(`${path} is not a file.`)
  // What this user may not write must not be replaced either.
  if (old) await disk.close(await disk.open(target, 'r+'))
  const folder = posix.dirname(target)
  if (!options.isNew && !old) await makeFolder(disk, folder)
  const draft = posix.join(folder, DRAFT_PREFIX + randomBytes(6).toString('hex'))
  try {
    await writeDraft(disk, draft, content, old, options)
    if (old) await disk.replace(draft, target)
    else await putNew(disk, draft, target)
  } catch (error) {
    await removeDraft(server, draft, error)
    if (old && isRefused(error)) return overwrite(server, target, content, options)
    // Whoever asked knows nothing of the draft.
    if (error instanceof Error) error.message = error.message.replace(draft, target)
    throw error
  }
}

async function writeDraft(
  disk: Disk,
  draft: string,
  content: Content,
  old: Stats | null,
  { mode, onWritten }: PutOptions,
): Promise<void> {
  const handle = await disk.open(draft, 'wx', old ? 0o600 : mode)
  try {
    // The server may refuse it, and then nothing was sent in vain.
    if (old) await disk.setstat(draft, { uid: old.uid, gid: old.gid })
    await writePieces(disk, handle, content, onWritten)
    if (old) await disk.setstat(draft, { mode: old.mode & 0o7777 })
    // A copy can be made again, if the server loses its power in this moment.
    if (!onWritten) await disk.flush(handle)
  } finally {
    await disk.close(handle)
  }
}

async function putNew(disk: Disk, draft: string, target: string): Promise<void> {
  try {
    await disk.rename(draft, target)
  } catch (error) {
    // The server does not say why.
    if (!(await disk.lstat(target).catch(unlessMissing))) throw error
    throw Object.assign(new Error(`EEXIST: ${target} exists already.`), { code: 'EEXIST' })
  }
}

const removeDraft = (server: Server, draft: string, error: unknown) =>
  server.cleanUp(error, async () => (await server.disk()).unlink(draft).catch(unlessMissing))

/** The folder takes no new files, or the file belongs to somebody else. */
const isRefused = (error: unknown) => (error as NodeJS.ErrnoException).code === 'EACCES'

/**
 * For a file that has to stay the same one. All of it is on the server before the first byte of the old one goes, and
 * what then follows needs no line any more.
 */
async function overwrite(
  server: Server,
  target: string,
  content: Content,
  { onWritten, ...options }: PutOptions,
): Promise<void> {
  const disk = options.disk ?? (await server.disk())
  const draft = `/tmp/${DRAFT_PREFIX}${randomBytes(6).toString('hex')}`
  try {
    await writeDraft(disk, draft, content, null, { mode: 0o600, onWritten })
    const [from, to, old] = [draft, target, `${draft}-old`].map(quoteForShell)
    await runScript(
      server,
      `trap '' HUP PIPE
      umask 077
      cat ${to} >${old} && { cat ${from} >${to} || { cat ${old} >${to}; false; }; }
      code=$?; rm -f ${old} ${from}; exit $code`,
    )
  } catch (error) {
    await removeDraft(server, draft, error)
    throw error
  }
}

/**
 * Writes a whole file on a server in one step: beside its place and then into it, so that a lost line or a full disk
 * leaves what was there. Links, owner and permissions stay as they were.
 */
import { randomBytes } from 'node:crypto'
import { posix } from 'node:path'
import type { InputAttributes, Stats } from 'ssh2'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import { followLinks } from '../real-path.ts'
import { unlessMissing } from '../unless-missing.ts'
import type { Disk } from './disk.ts'
import { isLost } from './failure.ts'
import { lookAt } from './look-at.ts'
import { makeFolder } from './make-folder.ts'
import { moveToFreeName } from './move-to-free-name.ts'
import { type Content, cutIntoPieces, sendPieces } from './pieces.ts'
import { runScript } from './run-script.ts'
import type { Server } from './server.ts'
import { canUseCommands } from './shared-folders.ts'

/** Twelve letters and digits follow. */
export const DRAFT_PREFIX = '.zenthari-'

interface PutOptions {
  /** Fails with the code EEXIST when something of this name is there. */
  isNew?: boolean | undefined
  /** Of a file that was not there. The server takes away what its users give nobody. */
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
  const { real: target, found: old } = options.isNew ? { real: path, found: null } : await lookAt(disk, path)
  if (old && !old.isFile()) throw new Error(`${path} is not a file.`)
  if (old) await checkWritable(disk, target)
  if (old && (await hasAccessList(server, target))) return overwrite(server, target, old, content, options)
  const draft = draftBeside(target)
  try {
    if (!options.isNew && !old) await makeFolder(disk, posix.dirname(target))
    const handle = await disk.open(draft, 'wx', old ? ONLY_FOR_THE_USER : options.mode)
    try {
      // The server may refuse it, and then nothing was sent in vain.
      if (old) await disk.setstat(draft, { ...ownerOf(old), mode: ONLY_FOR_THE_USER })
      else if (options.mode !== undefined) await giveRights(disk, draft, options.mode)
    } catch (refusal) {
      disk.close(handle).catch(() => undefined)
      throw refusal
    }
    await fillFile(
      disk,
      {
        handle,
        path: draft,
        attributes: old && rightsOf(old),
        check: old && !options.onWritten && (() => checkUnchanged(disk, target, old)),
      },
      content,
      options.onWritten,
    )
    if (old) await replaceOld(server, disk, draft, target)
    else await moveToFreeName(disk, draft, target)
  } catch (refusal) {
    const error = await disk.explain(refusal, posix.dirname(target))
    await removeDraft(server, draft, error)
    if (old && isRefused(error)) return overwrite(server, target, old, content, options)
    // Whoever asked knows nothing of the draft.
    if (error instanceof Error) error.message = error.message.replace(draft, target)
    throw error
  }
}

export const ONLY_FOR_THE_USER = 0o600
const ownerOf = ({ uid, gid }: Stats) => ({ uid, gid })
const rightsOf = ({ mode }: Stats) => ({ mode: mode & 0o7777 })
const draftBeside = (target: string) =>
  posix.join(posix.dirname(target), DRAFT_PREFIX + randomBytes(6).toString('hex'))

/**
 * Not every server heeds the rights with which a file is opened. Others get none that it withholds, and the user all of
 * his own. A disk that lets nobody change them, such as a stick or a share, keeps to its own.
 */
async function giveRights(disk: Disk, draft: string, wanted: number): Promise<void> {
  const given = (await disk.stat(draft)).mode & 0o777
  const mode = (given & wanted) | (wanted & 0o700)
  if (mode === given) return
  await disk.setstat(draft, { mode }).catch((error) => {
    if (!isRefused(error)) throw error
  })
}

/** What this user may not write must not be replaced either. */
async function checkWritable(disk: Disk, target: string): Promise<void> {
  const handle = await disk.open(target, 'r+').catch(async (error) => {
    throw await disk.explain(error, posix.dirname(target))
  })
  disk.close(handle).catch(() => undefined)
}

/** What somebody else has saved while this was on its way is for the user to look at. */
async function checkUnchanged(disk: Disk, target: string, old: Stats): Promise<void> {
  const now = await disk.stat(target).catch(unlessMissing)
  if (!now || (now.size === old.size && now.mtime === old.mtime)) return
  throw Object.assign(new Error(`${target} has changed since it was read.`), { code: 'CHANGED' })
}

/** No save waits longer for a server that is busy with other commands. */
const LONGEST_LOOK_MS = 3000

/** Rights of others beyond its mode, which no file service tells and no new file would have. */
async function hasAccessList(server: Server, target: string): Promise<boolean> {
  const { plainFiles } = await server.disk()
  if (plainFiles.has(target)) return false
  const signal = AbortSignal.timeout(LONGEST_LOOK_MS)
  let listed = ''
  const onOutput = (text: string) => {
    listed += text
  }
  try {
    if (await unlessAborted(canUseCommands(server), signal))
      await runScript(server, `ls -ldL ${quoteForShell(target)}`, { signal, onOutput })
  } catch (error) {
    if (isLost(error)) throw error
  }
  const hasList = /^.{10}\+/.test(listed)
  if (!hasList) plainFiles.add(target)
  return hasList
}

/**
 * The same for a text that takes the place of one that this disk has read, in as few questions after each other as can
 * be: each answer of a distant server takes its time. False when anything is not as it was; then nothing has changed.
 */
export async function changeText(server: Server, path: string, text: Promise<Buffer>): Promise<boolean> {
  const disk = await server.disk()
  const target = disk.seenFiles.get(path)
  if (!target) return false
  const draft = draftBeside(target)
  const opening = disk.open(draft, 'wx', ONLY_FOR_THE_USER)
  const looking = hasAccessList(server, target)
  looking.catch(() => undefined)
  let found: Stats | undefined
  try {
    const [old, handle, content] = await Promise.all([disk.stat(target), opening, text])
    found = old
    const [now] = await Promise.all([
      followLinks(path, disk, posix),
      checkWritable(disk, target),
      disk.setstat(draft, { ...ownerOf(old), mode: ONLY_FOR_THE_USER }),
      fillFile(
        disk,
        {
          handle,
          path: draft,
          attributes: rightsOf(old),
          // Last, so that nobody has much time left in which to save.
          async check() {
            if (await looking) throw new Error(`${path} has to stay the same file.`)
            await checkUnchanged(disk, target, old)
          },
        },
        cutIntoPieces(content),
      ),
    ])
    if (now !== target || !old.isFile()) throw new Error(`${path} leads elsewhere by now.`)
    await replaceOld(server, disk, draft, target)
    return true
  } catch (error) {
    disk.seenFiles.delete(path)
    if (!found) opening.then(disk.close).catch(() => undefined)
    await removeDraft(server, draft, error)
    if (isLost(error) || (error as NodeJS.ErrnoException).code === 'CHANGED') throw error
    // Why the text could not be made is for whoever asked; all else is tried again, one step after the other.
    await text
    // Which begins with what is there then.
    if (found) await checkUnchanged(disk, target, found)
    return false
  }
}

interface OpenedFile {
  handle: Buffer
  path: string
  /** Which it gets in the end. */
  attributes?: InputAttributes | false | null | undefined
  /** Begins with the last of it. */
  check?: (() => Promise<void>) | false | null | undefined
}

/** Asked for in one go, and done in this order. */
export async function fillFile(
  disk: Disk,
  { handle, path, attributes, check }: OpenedFile,
  content: Content,
  onWritten?: (length: number) => void,
): Promise<void> {
  const answers: Promise<unknown>[] = []
  try {
    answers.push(...(await sendPieces(disk, handle, content, onWritten)))
    if (attributes) answers.push(disk.setstat(path, attributes))
    // A copy can be made again, if the server loses its power in this moment.
    if (!onWritten) answers.push(disk.flush(handle))
    if (check) answers.push(check())
  } finally {
    const closing = disk.close(handle)
    closing.catch(() => undefined)
    answers.push(closing)
  }
  await Promise.all(answers)
}

/** Puts a file in the place of another one. */
async function replaceOld(server: Server, disk: Disk, draft: string, target: string): Promise<void> {
  if (await disk.replace(draft, target)) return
  // The server can only give free names. Whatever goes wrong between the two steps, the old file comes back.
  const aside = `${draft}-old`
  try {
    await disk.rename(target, aside)
    await disk.rename(draft, target)
    await disk.unlink(aside)
  } catch (error) {
    await server.cleanUp(error, async () => {
      const disk = await server.disk()
      if (await disk.lstat(target).catch(unlessMissing)) await disk.unlink(aside).catch(unlessMissing)
      else await disk.rename(aside, target)
    })
    throw error
  }
}

const removeDraft = (server: Server, draft: string, error: unknown) =>
  server.cleanUp(error, async () => (await server.disk()).unlink(draft).catch(unlessMissing))

/** The folder takes no new files, the file belongs to somebody else, or nothing can take its place, as when it is mounted. */
function isRefused(error: unknown): boolean {
  const { code, syscall } = error as NodeJS.ErrnoException
  return code === 'EACCES' || (code === 'EIO' && (syscall === 'rename' || syscall === 'setstat'))
}

/**
 * For a file that has to stay the same one. All of it is on the server before the first byte of the old one goes, and
 * what then follows needs no line any more, where a command can do that.
 */
async function overwrite(
  server: Server,
  target: string,
  old: Stats,
  content: Content,
  { onWritten, ...options }: PutOptions,
): Promise<void> {
  const disk = options.disk ?? (await server.disk())
  const check = !onWritten && (() => checkUnchanged(disk, target, old))
  if (!(await canUseCommands(server))) {
    if (check) await check()
    const handle = await disk.open(target, 'w')
    return fillFile(disk, { handle, path: target }, content, onWritten)
  }
  // The folder may take no files. Else it has more room than the one for temporary files, which often lies in the memory.
  let draft = draftBeside(target)
  try {
    const handle = await disk.open(draft, 'wx', ONLY_FOR_THE_USER).catch(() => {
      draft = draftBeside('/tmp/file')
      return disk.open(draft, 'wx', ONLY_FOR_THE_USER)
    })
    await fillFile(disk, { handle, path: draft, check }, content, onWritten)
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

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

/** The beginning of each draft's name. Twelve letters and digits follow. */
export const DRAFT_PREFIX = '.zenthari-'

interface PutOptions {
  /** Fails with the code EEXIST when something of this name is there. */
  isNew?: boolean | undefined
  /** The rights of a new file. The server still takes away those of its umask. */
  mode?: number | undefined
  onWritten?: ((length: number) => void) | undefined
  /** Set for a large content, which is sent over another line. */
  disk?: Disk
}

/** The content may be read a second time, when the server refuses the draft. */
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
      // Owner and rights come before the content, since the server may refuse them.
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
    // The error names the file itself, since the caller knows nothing of the draft.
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
 * Corrects the rights of a draft, since not every server heeds those with which a file is opened. Others than the owner get
 * none that the server has withheld. A disk whose rights nobody can change, such as a stick or a share, keeps its own.
 */
async function giveRights(disk: Disk, draft: string, wanted: number): Promise<void> {
  const given = (await disk.stat(draft)).mode & 0o777
  const mode = (given & wanted) | (wanted & 0o700)
  if (mode === given) return
  await disk.setstat(draft, { mode }).catch((error) => {
    if (!isRefused(error)) throw error
  })
}

/** Fails when the user may not write the file itself: to replace it takes only rights in its folder. */
async function checkWritable(disk: Disk, target: string): Promise<void> {
  const handle = await disk.open(target, 'r+').catch(async (error) => {
    throw await disk.explain(error, posix.dirname(target))
  })
  disk.close(handle).catch(() => undefined)
}

/** Fails when somebody else has saved the file meanwhile. What becomes of it is for the user to decide. */
async function checkUnchanged(disk: Disk, target: string, old: Stats): Promise<void> {
  const now = await disk.stat(target).catch(unlessMissing)
  if (!now || (now.size === old.size && now.mtime === old.mtime)) return
  throw Object.assign(new Error(`${target} has changed since it was read.`), { code: 'CHANGED' })
}

/** How long a save waits for `ls` when the server is busy with other commands. */
const LONGEST_LOOK_MS = 3000

/** Whether the file has an access list: rights beyond its mode, which SFTP does not tell and a new file would not have. */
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
 * Like `putFile`, for the new text of a file that was read over this line before. Requests are sent together where possible,
 * since each answer of a distant server takes its time. False when the file cannot be changed in this way; nothing has
 * changed then.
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
          // This check comes last, so that others have little time left in which to save.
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
    // Throws when the text itself could not be made. After any other failure, the caller writes the file step by step.
    await text
    // Fails when others have saved the file meanwhile. The caller would otherwise replace their version without noticing.
    if (found) await checkUnchanged(disk, target, found)
    return false
  }
}

interface OpenedFile {
  handle: Buffer
  path: string
  /** Given to the file once its content is written. */
  attributes?: InputAttributes | false | null | undefined
  /** Begins when the last of the content is on its way. */
  check?: (() => Promise<void>) | false | null | undefined
}

/** Sends its requests without waiting for each answer. The server carries them out in this order. */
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
    // An upload can be made again, should the server lose its power in this moment. A saved text cannot.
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
  // Servers without `replace` only rename to free names, so the old file is moved aside first. Whatever goes wrong between
  // the two steps, it comes back.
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

/**
 * Whether a file can only be overwritten: its folder takes no new files, it belongs to somebody else, or nothing can take
 * its place, as when it is mounted.
 */
function isRefused(error: unknown): boolean {
  const { code, syscall } = error as NodeJS.ErrnoException
  return code === 'EACCES' || (code === 'EIO' && (syscall === 'rename' || syscall === 'setstat'))
}

/**
 * Writes into the file that is there, for one that cannot be replaced. All of the content is on the server before the first
 * old byte goes. A command then copies it, and goes on even if the line is lost; only servers without commands get it
 * directly.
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
  // `/tmp` is only for folders that take no new files: it often lies in the memory and has less room.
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

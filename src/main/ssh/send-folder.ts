/** A folder travels as one archive: a file at a time, a thousand small ones would take minutes. */
import { randomBytes } from 'node:crypto'
import { rm, stat } from 'node:fs/promises'
import { join, posix } from 'node:path'
import { makeTemporaryFolder } from '../temporary-folder.ts'
import { type Disk, diskFull } from './disk.ts'
import { makeFolder } from './make-folder.ts'
import { type LargeFile, packFolder, rightsOf } from './pack-folder.ts'
import { fillFile, ONLY_FOR_THE_USER } from './put-file.ts'
import { readLocal } from './read-local.ts'
import { runScript } from './run-script.ts'
import { expectSharedFolders } from './shared-folders.ts'
import { CHECK_UNZIP, clear, DISK_FULL, putInPlace, unpack } from './unpack-folder.ts'
import type { Upload } from './upload.ts'

/** Lies beside the target, and holds one folder for each upload under way. */
export const FOLDERS_UNDER_WAY = '.quorvane-tmp'

/**
 * Packs the folder locally and sends the archive, then lets scripts on the server unpack it and
 * put it in place. The scripts before `putInPlace` do not get the target's path, so a failure in
 * them leaves a folder that is already there untouched.
 */
export async function sendFolder(upload: Upload): Promise<void> {
  const { server, localPath, target, isNew, signal } = upload
  await expectSharedFolders(server, signal)
  let said = ''
  await runScript(server, `${CHECK_UNZIP}; umask`, { signal, onOutput: (text) => (said += text) })
  // `umask` prints octal digits: 0022 must become 18, and read as a decimal number it would give
  // wrong rights.
  const umask = Number.parseInt(said, 8)
  const own = await makeTemporaryFolder('quorvane-uploads')
  const folder = posix.join(posix.dirname(target), FOLDERS_UNDER_WAY, randomBytes(6).toString('hex'))
  const arrived = {
    folder,
    archive: posix.join(folder, 'folder.zip'),
    apart: posix.join(folder, 'apart'),
    draft: posix.join(folder, 'folder'),
  }
  // Runs without the signal, so that an aborted upload can still remove its folder from the
  // server.
  const clean = () => runScript(server, clear(folder))
  try {
    const path = join(own, 'folder.zip')
    const packed = await packFolder(localPath, path, { signal, umask, onPacked: upload.begin('compress') })
    const archive = { path, size: (await stat(path)).size, to: arrived.archive }
    // Files sent apart get their index as a name on the server, so two of the same name from
    // different subfolders cannot collide.
    const apart = packed.apart.map((file, index) => ({
      ...file,
      to: posix.join(arrived.apart, String(index)),
    }))
    // The folder that takes the archive is the parent of this one, so both exist before the first
    // file is opened.
    await makeFolder(await server.disk(), arrived.apart)
    await sendFiles(upload, [archive, ...apart])
    upload.begin('remote_unzip')
    await runScript(server, unpack(arrived, packed), { signal }).catch((error) => {
      throw error.exitCode === DISK_FULL ? diskFull(error) : error
    })
    const rights = [...packed.closed.toReversed(), { name: '', mode: rightsOf(await stat(localPath), umask) }]
    // Without the signal: it takes a moment, and half of it would be neither the old folder nor the new one.
    await runScript(server, putInPlace(arrived, target, isNew, rights))
    upload.begin('cleanup')
    await clean()
  } catch (error) {
    await server.cleanUp(error, clean)
    throw error
  } finally {
    await rm(own, { recursive: true, force: true })
  }
}

type SentFile = Pick<LargeFile, 'path' | 'size'> & Partial<LargeFile> & { to: string }

/** Several files are sent at the same time, since opening and closing each of them waits for the server's answers. */
const FILES_AT_ONCE = 8

async function sendFiles(upload: Upload, files: SentFile[]): Promise<void> {
  const total = files.reduce((sum, { size }) => sum + size, 0)
  const onWritten = upload.begin('upload', total)
  const disk = await upload.disk()
  const failed = new AbortController()
  const signal = AbortSignal.any([upload.signal, failed.signal])
  // All senders take from this one iterator, so each file goes to one of them. With 20 files, the
  // first eight go out together, and the ninth goes to whichever sender is done first.
  const left = files.values()
  const sendSome = async () => {
    for (const file of left) await sendFile(disk, file, signal, onWritten)
  }
  const senders = Array.from({ length: FILES_AT_ONCE }, sendSome)
  try {
    await Promise.all(senders)
  } catch (error) {
    failed.abort(error)
    // The other senders must have stopped before the error leaves, or they could still write into
    // the folder that `sendFolder` then cleans up.
    await Promise.allSettled(senders)
    throw await disk.explain(error, posix.dirname(upload.target))
  }
}

async function sendFile(
  disk: Disk,
  { path, to, mode, mtime }: SentFile,
  signal: AbortSignal,
  onWritten: (more: number) => void,
): Promise<void> {
  const handle = await disk.open(to, 'wx', ONLY_FOR_THE_USER)
  // The archive comes without a mode and so gets no attributes, while the files sent apart keep
  // their own mode and time.
  const attributes = mode !== undefined && mtime && { mode, atime: mtime, mtime }
  await fillFile(disk, { handle, path: to, attributes }, readLocal(path, signal), onWritten)
}

import type { Failed } from '#shared/answers.ts'
import { decodePieces, decodeText } from '#shared/decode-text.ts'
import { orFailed } from '../../base/ipc/or-failed.ts'
import { hashText } from '../../base/ipc/text-change.ts'
import { fileFailure } from '../../locales/file-failure.ts'
import { findAddress } from '../../stores/ssh-store.ts'
import { fetchBytes, fetchPieces } from './file-address.ts'
import { type FileName, keyOf } from './file-name.ts'
import type { FileEvent } from './file-state.ts'
import { filesOf, findFile, happen, inTurn, placeFile } from './open-files.ts'

/** On its way into the editor a text stands several times in memory. */
export const LARGEST_TEXT = 32 * 1024 * 1024
/**
 * In bytes. Longer texts don't come through the channel, whose messages are decoded on the page's main thread and would hold
 * up the window.
 */
const LARGEST_MESSAGE = 256 * 1024

interface Reading {
  hasChanged?: boolean | undefined
  /** The user has asked for what is on disk, in place of their own edits. */
  isWanted?: boolean
}

/** Answers whether it could be read. */
export function readFile(name: FileName, reading: Reading = {}): Promise<boolean> {
  return inTurn(name, async () => {
    happen(name, { type: 'reading' })
    if (name.sshConnectionId && (reading.isWanted || !findFile(name)?.serverAddress))
      placeFile(name, await findAddress(name.sshConnectionId))
    const event = await orFailed(() => (findFile(name)?.readsBytes ? lookAtBytes : readText)(name, reading))
    if ('error' in event) {
      console.error('[useFileWatcher] Failed to read file:', event.error)
      happen(name, { type: 'failed', error: fileFailure(event), code: event.code })
      return false
    }
    happen(name, event)
    return true
  })
}

async function readText(name: FileName, { isWanted = false }: Reading): Promise<FileEvent | Failed> {
  const read = await filesOf(name)('readText', { path: name.filePath, most: LARGEST_MESSAGE })
  const isLarge = read.error !== undefined && read.code === 'EFBIG'
  if (read.error !== undefined && !isLarge) return read
  // U+FFFD stands for bytes that could not be read as UTF-8, but may also be in the file itself. Only the bytes can tell.
  if (read.error === undefined && !/[\0\ufffd]/.test(read.content)) {
    return { type: 'read', text: read.content, isReadOnly: false, isWanted }
  }
  const long = isLarge
    ? await decodePieces(fetchPieces(name, LARGEST_TEXT), findFile(name)?.saved ?? '')
    : undefined
  if (long) return { type: 'read', ...long, isWanted }
  const file = await fetchBytes(name, LARGEST_TEXT)
  if (file.error !== undefined) return file
  const text = decodeText(file.bytes)
  return text ? { type: 'read', ...text, isWanted } : { error: 'It is no text.', code: 'NOT_TEXT' }
}

/** Finds out whether a file can be read and whether it has changed. Its bytes are read by the viewer. */
async function lookAtBytes(
  name: FileName,
  // When nobody knows whether the file has changed, the viewer reads it again, unless that would take edits from the user.
  { hasChanged = !findFile(name)?.isModified, isWanted = false }: Reading,
): Promise<FileEvent | Failed> {
  // `most: 0` reads nothing: a readable file fails with EFBIG, unless it is empty. Any other fails with what is wrong with
  // it.
  const found = await filesOf(name)('readText', { path: name.filePath, most: 0 })
  if (found.error !== undefined && found.code !== 'EFBIG') return found
  const isOwnWrite = hasChanged && (await isLastWritten(name))
  return { type: 'bytesRead', hasChanged: hasChanged && !isOwnWrite, isWanted }
}

/** By file, the hash of the bytes that were saved last. */
const lastWritten = new Map<string, string>()

/** Remembers what was saved, since the disk will report it like any other change. */
export async function rememberWritten(name: FileName, data: string): Promise<void> {
  lastWritten.set(keyOf(name), await hashText(data))
}

async function isLastWritten(name: FileName): Promise<boolean> {
  const hash = lastWritten.get(keyOf(name))
  if (!hash) return false
  const read = await filesOf(name)('readFileBinary', { path: name.filePath })
  return read.error === undefined && (await hashText(read.data)) === hash
}

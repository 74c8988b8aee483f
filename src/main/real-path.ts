import { existsSync } from 'node:fs'
import { access, type FileHandle, open, readlink, realpath } from 'node:fs/promises'
import nodePath, { type PlatformPath } from 'node:path'

interface Links {
  realpath(path: string): Promise<string>
  readlink(path: string): Promise<string>
}

/** As many as the system itself follows. */
const MOST_LINKS = 40

/** Where a path leads once all links are followed, also when nothing exists there yet. */
export const realPath = (path: string): Promise<string> => followLinks(path, { realpath, readlink }, nodePath)

/**
 * The path itself or, where nothing has that name, the one with its accents in another form: a Mac writes "ü" as two signs.
 */
export async function nameOnDisk(path: string): Promise<string> {
  if (path.normalize('NFC') === path.normalize('NFD')) return path
  return access(path).then(
    () => path,
    () => realPath(path),
  )
}

/**
 * Fails unless an open file lies exactly where its path led when it was checked. A folder on the way may have become a link
 * since.
 */
export async function checkPlace(file: FileHandle, real: string): Promise<void> {
  // Only Linux tells where an open file lies. Elsewhere its path is followed once more.
  const place = await readlink(`/proc/self/fd/${file.fd}`).catch(() => realPath(real))
  // A file that was replaced meanwhile has not moved: Linux calls the old one "(deleted)".
  if (place !== real && place !== `${real} (deleted)`) throw movedAway(real)
}

/** Opens a folder only as a place, so that it need not be readable. Node has no name for this flag. */
const O_PATH = 0o10000000
/** Only Linux has paths of open files, and not every container. */
const HAS_PATHS_OF_OPEN_FILES = process.platform === 'linux' && existsSync('/proc/self/fd')

/**
 * Gives `work` a path that goes on leading to this folder, even when a folder above it becomes a link meanwhile. Where the
 * system has no such paths, the folder is only checked before.
 */
export async function inFolder(real: string, work: (folder: string) => Promise<void>): Promise<void> {
  if (!HAS_PATHS_OF_OPEN_FILES) {
    if ((await realPath(real)) !== real) throw movedAway(real)
    return work(real)
  }
  const folder = await open(real, O_PATH)
  const path = `/proc/self/fd/${folder.fd}`
  try {
    await checkPlace(folder, real)
    await work(path)
  } catch (error) {
    if (error instanceof Error) error.message = error.message.replaceAll(path, real)
    throw error
  } finally {
    await folder.close()
  }
}

export const movedAway = (path: string): Error =>
  Object.assign(new Error(`${path} leads elsewhere than a moment ago.`), { code: 'MOVED' })

/** Does the same as `realPath` on any disk, with the form that paths have there. */
export async function followLinks(
  path: string,
  links: Links,
  paths: Pick<PlatformPath, 'dirname' | 'basename' | 'isAbsolute' | 'join' | 'sep'>,
  left = MOST_LINKS,
): Promise<string> {
  try {
    return await links.realpath(path)
  } catch (error) {
    // Not every disk tells a ring of links from a file that is not there.
    if ((error as NodeJS.ErrnoException).code === 'ELOOP' || !left) throw error
  }
  const folder = paths.dirname(path)
  if (folder === path) return path
  const realFolder = await followLinks(folder, links, paths, left)
  const link = await links.readlink(path).catch(() => null)
  if (link === null) return findInFolder(realFolder, paths.basename(path), links, paths)
  // The path is put together as text, since `join` would resolve a ".." before the links in front of it are followed.
  const target = paths.isAbsolute(link) ? link : realFolder + paths.sep + link
  return followLinks(target, links, paths, left - 1)
}

/** The path of a name in a folder, where its accents may be written in another form. */
async function findInFolder(
  folder: string,
  name: string,
  links: Links,
  paths: Pick<PlatformPath, 'join'>,
): Promise<string> {
  for (const form of ['NFC', 'NFD']) {
    const other = name.normalize(form)
    const found = other !== name && (await links.realpath(paths.join(folder, other)).catch(() => null))
    if (found) return found
  }
  return paths.join(folder, name)
}

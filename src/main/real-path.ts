import { existsSync } from 'node:fs'
import { access, type FileHandle, open, readlink, realpath } from 'node:fs/promises'
import nodePath, { type PlatformPath } from 'node:path'

interface Links {
  realpath(path: string): Promise<string>
  readlink(path: string): Promise<string>
}

/** As the system itself allows. */
const MOST_LINKS = 40

/** Where a path leads once all links are followed, also when nothing exists there yet. */
export const realPath = (path: string): Promise<string> => followLinks(path, { realpath, readlink }, nodePath)

/** The same path, or one with the name that somebody else's machine has given: a Mac writes "ü" as two signs. */
export async function nameOnDisk(path: string): Promise<string> {
  if (path.normalize('NFC') === path.normalize('NFD')) return path
  return access(path).then(
    () => path,
    () => realPath(path),
  )
}

/**
 * For a path that was checked, and where links led then: fails unless the file that was opened lies exactly there. By
 * now, a folder on the way may have become a link.
 */
export async function checkPlace(file: FileHandle, real: string): Promise<void> {
  // Only Linux tells where an open file lies. Elsewhere its path is followed once more.
  const place = await readlink(`/proc/self/fd/${file.fd}`).catch(() => realPath(real))
  // Who has replaced the file meanwhile has not moved it.
  if (place !== real && place !== `${real} (deleted)`) throw movedAway(real)
}

/** Node has no name for it: the folder is only found, and need not be readable. */
const O_PATH = 0o10000000
/** Only Linux has them, and not every container. */
const HAS_PATHS_OF_OPEN_FILES = process.platform === 'linux' && existsSync('/proc/self/fd')

/**
 * Gives `work` a path for the folder that leads nowhere else, whatever becomes meanwhile of the folders on the way there,
 * where the system has such paths.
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

/** The same on another disk, with the form that paths have there. */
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
  // Not joined: ".." behind another link leads up from where that one leads.
  const target = paths.isAbsolute(link) ? link : realFolder + paths.sep + link
  return followLinks(target, links, paths, left - 1)
}

/** The name may stand there in the other way to write its accents. */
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

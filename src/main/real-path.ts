import { readlink, realpath } from 'node:fs/promises'
import nodePath, { type PlatformPath } from 'node:path'

interface Links {
  realpath(path: string): Promise<string>
  readlink(path: string): Promise<string>
}

/** As the system itself allows. */
const MOST_LINKS = 40

/** Where a path leads once all links are followed, also when nothing exists there yet. */
export const realPath = (path: string): Promise<string> => followLinks(path, { realpath, readlink }, nodePath)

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
  if (link === null) return paths.join(realFolder, paths.basename(path))
  // Not joined: ".." behind another link leads up from where that one leads.
  const target = paths.isAbsolute(link) ? link : realFolder + paths.sep + link
  return followLinks(target, links, paths, left - 1)
}

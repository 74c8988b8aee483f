import { readlink, realpath } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, sep } from 'node:path'

/** Where a path leads once all links are followed, also when nothing exists there yet. */
export async function realPath(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ELOOP') throw error
  }
  const folder = dirname(path)
  if (folder === path) return path
  const realFolder = await realPath(folder)
  const link = await readlink(path).catch(() => null)
  if (link === null) return join(realFolder, basename(path))
  // Not joined: ".." behind another link leads up from where that one leads.
  return realPath(isAbsolute(link) ? link : realFolder + sep + link)
}

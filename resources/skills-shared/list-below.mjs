/** The files in a folder and below it. */
import { lstat, readdir } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Answers paths that begin below `folder`. Links are not followed, since they may lead back, and folders that let nobody in
 * are passed over, such as those that systems keep among the user's.
 */
export async function listBelow(folder, inner = '') {
  const names = await readdir(join(folder, inner)).catch((error) => {
    if (!inner || !['EACCES', 'EPERM'].includes(error.code)) throw error
    return []
  })
  const found = []
  for (const name of names) {
    const path = join(inner, name)
    // The types that `readdir` can tell are no use here: each folder that OneDrive keeps would be a link.
    if (!(await lstat(join(folder, path))).isDirectory()) found.push(path)
    else for (const each of await listBelow(folder, path)) found.push(each)
  }
  return found
}

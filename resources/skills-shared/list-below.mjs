/** The files in a folder and below it. */
import { lstat, readdir } from 'node:fs/promises'
import { join } from 'node:path'

/** By their names from there. Links may lead back, and some folders let nobody in, such as those that systems keep among the user's. */
export async function listBelow(folder, inner = '') {
  const names = await readdir(join(folder, inner)).catch((error) => {
    if (!inner || !['EACCES', 'EPERM'].includes(error.code)) throw error
    return []
  })
  const found = []
  for (const name of names) {
    const path = join(inner, name)
    // The list itself would call each folder that OneDrive keeps a link.
    if (!(await lstat(join(folder, path))).isDirectory()) found.push(path)
    else for (const each of await listBelow(folder, path)) found.push(each)
  }
  return found
}

/**
 * Folders of Markdown files that the application brings along and the user may edit. The user's folder gets
 * a copy of each file that it lacks.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getDataDir } from '../data-directory.ts'
import { listEntries } from '../list-entries.ts'
import { replaceFile } from '../replace-file.ts'
import { RESOURCES } from '../resources.ts'

type Library = 'agents' | 'prompts'

export function userFolder(library: Library): string {
  return join(getDataDir(), library)
}

export function bundledFolder(library: Library): string {
  return join(RESOURCES, library)
}

/** A failure is logged and the start goes on. */
export async function installBundledFiles(library: Library, logTag: string): Promise<void> {
  const source = bundledFolder(library)
  if (!existsSync(source)) {
    console.warn(logTag, `Bundled ${library} directory not found:`, source)
    return
  }
  try {
    for (const name of await listMarkdownFiles(source)) {
      const copy = join(userFolder(library), name)
      if (!existsSync(copy)) await replaceFile(copy, await readFile(join(source, name)))
    }
  } catch (error) {
    console.error(logTag, `Failed to initialize builtin ${library}:`, error)
  }
}

export async function listMarkdownFiles(folder: string): Promise<string[]> {
  const entries = await listEntries(folder)
  return entries.filter((entry) => !entry.isDirectory() && entry.name.endsWith('.md')).map(({ name }) => name)
}

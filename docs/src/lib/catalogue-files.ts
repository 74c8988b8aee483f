/** The files of a skill, for whoever downloads it. Nothing outside of its folder is ever read, whatever the address says. */
import { readdir, readFile, realpath, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { CATALOGUE_FOLDER } from './settings.ts'

interface SkillFiles {
  files: { path: string; content: string }[]
  /** Files that are too large, no text, or not readable. Whoever downloads the others should know about them. */
  skipped: string[]
}

const MAX_FILE_SIZE = 500 * 1024

export async function readSkillFiles(
  ...place: [owner: string, repo: string, name: string]
): Promise<SkillFiles> {
  const found: SkillFiles = { files: [], skipped: [] }
  const folder = await findFolder(place)
  if (folder) await collect(folder, '', found)
  return found
}

/** A link may lead anywhere: only a folder that really lies at its place counts. */
async function findFolder(place: string[]): Promise<string | undefined> {
  if (!place.every(isFolderName)) return undefined
  try {
    const folder = join(await realpath(CATALOGUE_FOLDER), ...place)
    return (await realpath(folder)) === folder ? folder : undefined
  } catch (error) {
    console.warn(
      '[Skills API] Failed to read directory:',
      place.join('/'),
      (error as NodeJS.ErrnoException).code,
    )
    return undefined
  }
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
export const isFolderName = (name: string) => !/^\.{0,2}$|[/\\\u0000-\u001f]/.test(name)

async function collect(folder: string, within: string, found: SkillFiles): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => {
    console.warn('[Skills API] Failed to read directory:', folder)
    return []
  })
  for (const entry of entries) {
    if (entry.name === 'skill.json') continue
    const path = within + entry.name
    const place = join(folder, entry.name)
    if (entry.isDirectory()) {
      await collect(place, `${path}/`, found)
      continue
    }
    const content = entry.isFile() ? await readText(place, path) : undefined
    if (content === undefined) found.skipped.push(path)
    else found.files.push({ path, content })
  }
}

async function readText(file: string, path: string): Promise<string | undefined> {
  try {
    const { size } = await stat(file)
    if (size > MAX_FILE_SIZE) {
      console.warn(`[Skills API] Skipping large file: ${path} ${size} bytes`)
      return undefined
    }
    return decode(await readFile(file))
  } catch {
    console.warn('[Skills API] Failed to read file:', path)
    return undefined
  }
}

function decode(bytes: Uint8Array): string | undefined {
  if (bytes.includes(0)) return undefined
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
  } catch {
    // The file may be a picture, say, which would arrive damaged as a text.
    return undefined
  }
}

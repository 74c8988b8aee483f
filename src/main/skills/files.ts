/** The files of a skill. */
import { isUtf8 } from 'node:buffer'
import { createHash } from 'node:crypto'
import { lstat } from 'node:fs/promises'
import { join } from 'node:path'
import type { SkillFileEntry } from '#shared/services/skills.ts'
import { listEntries } from '../list-entries.ts'
import { readBytes, readPieces } from '../read-bytes.ts'
import { endingOf } from './names.ts'

export interface FoundFile extends SkillFileEntry {
  /** Where it lies; `name` is its path in the skill. */
  source: string
  changedAt: Date
  /** Neither a file nor a folder: a link, or what only programs talk through. */
  isOther: boolean
}

/** Every file, at any depth. Links are named and never followed. */
export async function listFiles(folder: string, within = ''): Promise<FoundFile[]> {
  const entries = await listEntries(join(folder, within))
  const files: FoundFile[] = []
  for (const entry of entries.toSorted((one, other) => (one.name < other.name ? -1 : 1))) {
    const name = within ? `${within}/${entry.name}` : entry.name
    if (entry.isDirectory()) files.push(...(await listFiles(folder, name)))
    else {
      const source = join(folder, name)
      const { size, mtime } = await lstat(source)
      files.push({ name, source, size, type: endingOf(name), changedAt: mtime, isOther: !entry.isFile() })
    }
  }
  return files
}

export const toEntry = ({ name, size, type }: SkillFileEntry): SkillFileEntry => ({ name, size, type })

export const takeFingerprint = async (folder: string) => fingerprintOf(await listFiles(folder))

/** The fingerprint depends on the files' names and content, not on their dates. */
export async function fingerprintOf(files: FoundFile[]): Promise<string> {
  const hash = createHash('sha256')
  for (const { name, source, size, isOther } of files) {
    hash.update(`${name}\0${size}\0`)
    if (!isOther) for await (const piece of readPieces(source)) hash.update(piece)
  }
  return hash.digest('hex')
}

const isHidden = (path: string) => path.split('/').some((name) => name.startsWith('.'))

/** No text that anybody reads is larger. */
const LARGEST_TEXT = 10 * 1024 * 1024

/**
 * The files that publishing sends, and those that it leaves out. The server takes texts alone, and hidden files may hold
 * keys.
 */
export async function readPublished(folder: string) {
  const sent: (FoundFile & { content: string })[] = []
  const leftOut: string[] = []
  for (const file of await listFiles(folder)) {
    const isRead = !file.isOther && !isHidden(file.name) && file.size <= LARGEST_TEXT
    const bytes = isRead ? await readBytes(file.source) : undefined
    if (bytes && isUtf8(bytes) && !bytes.includes(0)) sent.push({ ...file, content: bytes.toString('utf8') })
    else leftOut.push(file.name)
  }
  return { sent, leftOut }
}

/** When a skill was last changed. Hidden files do not count, since they are never published. */
export async function findLastChange(folder: string): Promise<Date> {
  const files = (await listFiles(folder)).filter(({ name, isOther }) => !isOther && !isHidden(name))
  return new Date(Math.max(0, ...files.map(({ changedAt }) => changedAt.getTime())))
}

/**
 * Skills that may become installed ones. Each lies in a private folder of its own, away from where agents look, and only
 * what was put aside and scanned can be installed: whatever happens to its source afterwards, the user gets what they saw.
 */

import { lstat, mkdir, readdir, realpath, rm, utimes, writeFile } from 'node:fs/promises'
import { basename, dirname, join, relative, sep } from 'node:path'
import type { SkillRisk } from '#shared/services/skills.ts'
import { listEntries } from '../list-entries.ts'
import { readPieces } from '../read-bytes.ts'
import { makeTemporaryFolder } from '../temporary-folder.ts'
import { failure } from './failure.ts'
import { SKILL_FILE } from './folders.ts'
import { isInnerPath, isPlainName, isSkillFile } from './names.ts'

const MOST_FILES = 2000
const MOST_BYTES = 50 * 1024 * 1024

interface Aside {
  /** What was left out of the copy, and why. */
  leftOut: SkillRisk[]
  /** The fingerprint of the files that were scanned; only these can be installed. */
  fingerprint?: string
}

/** What was put aside, by the folder of the skill. */
const aside = new Map<string, Aside>()

export const findAside = (folder: string) => aside.get(folder)

export async function removeAside(folder: string): Promise<void> {
  if (!aside.delete(folder)) throw new Error('This folder was not put aside.')
  await rm(dirname(folder), { recursive: true, force: true, maxRetries: 3 })
}

export async function removeAllAside(): Promise<void> {
  await Promise.all([...aside.keys()].map(removeAside))
}

interface Place {
  /** Writes a file of the skill, and fails when all of them become too large. */
  write(path: string, content: Uint8Array, changedAt?: Date): Promise<void>
  copy(path: string, source: string): Promise<void>
  leaveOut(risk: SkillRisk): void
}

/**
 * Makes a private folder with the skill that `fill` writes, and answers its path. When `fill` fails, nothing of it stays.
 */
export async function putAside(name: string, fill: (place: Place) => Promise<void>): Promise<string> {
  // Names that begin with a dot are refused: the application's own leftovers have such names, and no list shows them.
  if (!isPlainName(name) || name.startsWith('.'))
    throw failure('UNSAFE', `"${name}" cannot be the name of a skill on every system.`)
  const root = await makeTemporaryFolder('zenthari-skills')
  const folder = join(root, name)
  const leftOut: SkillRisk[] = []
  let [files, bytes] = [0, 0]
  const prepare = async (path: string, size: number) => {
    if (!isInnerPath(path)) throw failure('UNSAFE', `The skill has a file that would lead elsewhere: ${path}`)
    files += 1
    bytes += size
    if (files > MOST_FILES || bytes > MOST_BYTES)
      throw failure(
        'TOO_LARGE',
        `The skill is larger than ${MOST_FILES} files or ${MOST_BYTES / 1024 / 1024} MB.`,
      )
    const target = join(folder, path)
    await mkdir(dirname(target), { recursive: true })
    return target
  }
  try {
    await mkdir(folder)
    await fill({
      async write(path, content, changedAt) {
        const target = await prepare(path, content.byteLength)
        // Not every source tells which of its files can be run. Scripts are known by their beginning, "#!".
        const mode = content[0] === 0x23 && content[1] === 0x21 ? 0o755 : 0o644
        await writeFile(target, content, { flag: 'wx', mode })
        if (changedAt) await utimes(target, changedAt, changedAt)
      },
      async copy(path, source) {
        const { size, mode, atime, mtime } = await lstat(source)
        const target = await prepare(path, size)
        // A link may have come in the place of the file by now. `realPath` keeps it from being followed to what is private.
        await writeFile(target, readPieces(source, { realPath: source }), { flag: 'wx', mode: mode & 0o777 })
        await utimes(target, atime, mtime)
      },
      leaveOut: (risk) => leftOut.push(risk),
    })
  } catch (error) {
    await rm(root, { recursive: true, force: true })
    throw error
  }
  aside.set(folder, { leftOut })
  return folder
}

/**
 * Puts a copy of a folder on this machine aside. Links that lead out of the folder are not followed, since the user's own
 * files lie there.
 */
export async function putFolderAside(source: string, signal: AbortSignal): Promise<string> {
  const root = await realpath(source)
  const files = await readdir(root)
  const skillFile = files.includes(SKILL_FILE) ? SKILL_FILE : files.find(isSkillFile)
  if (!skillFile) throw failure('NO_SKILL_FILE', `No ${SKILL_FILE} found in the selected folder`)
  return putAside(basename(root), async ({ copy, leaveOut }) => {
    const isInside = (path: string) => !relative(root, path).startsWith('..') && path.startsWith(root + sep)
    const refuse = (file: string, detail: string, severity: 'danger' | 'warning' = 'danger') =>
      leaveOut({ severity, category: 'filesystem', detail, file })

    const copyAll = async (folder: string, within: string): Promise<void> => {
      for (const entry of await listEntries(folder)) {
        signal.throwIfAborted()
        const path = within + entry.name
        const from = join(folder, entry.name)
        // The Git history is no part of the skill.
        if (entry.name === '.git') continue
        if (!isPlainName(entry.name)) refuse(path, 'foreignName')
        else if (entry.isDirectory()) await copyAll(from, `${path}/`)
        else if (entry.isFile()) await copy(path === skillFile ? SKILL_FILE : path, from)
        else if (!entry.isSymbolicLink()) refuse(path, 'noFile', 'warning')
        else {
          const target = await realpath(from).catch(() => undefined)
          if (!target) refuse(path, 'brokenLink', 'warning')
          else if (!isInside(target)) refuse(path, 'leadsOut')
          // The file behind a link is scanned under its own name, too.
          else if ((await lstat(target)).isFile()) await copy(path, target)
          else refuse(path, 'folderLink', 'warning')
        }
      }
    }
    await copyAll(root, '')
  })
}

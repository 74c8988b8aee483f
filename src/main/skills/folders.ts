/**
 * The folder of the installed skills. A skill comes into its place in one step and leaves it in one step, so that a full
 * disk or a killed process never leaves half of one; what was under way then is put right when the folder is used next.
 */

import { randomBytes } from 'node:crypto'
import { lstat, mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { getDataDir } from '../data-directory.ts'
import { listEntries } from '../list-entries.ts'
import { unlessMissing } from '../unless-missing.ts'
import { failure } from './failure.ts'
import { isFolderName } from './names.ts'

export const SKILL_FILE = 'SKILL.md'

export const skillsFolder = () => join(getDataDir(), 'skills')

const DRAFT = '.zenthari-new-'
const REPLACED = '.zenthari-old-'
const DELETED = '.zenthari-gone-'

/** The folder of an installed skill, with or without its `SKILL.md`; undefined when there is none of that name. */
export async function findSkill(name: unknown): Promise<string | undefined> {
  if (!isFolderName(name)) return undefined
  const folder = join(skillsFolder(), name)
  return (await lstat(folder).catch(unlessMissing))?.isDirectory() ? folder : undefined
}

/** Installs what `fill` writes into the draft. Nobody sees the skill before it is complete. */
export async function installFolder(
  name: string,
  fill: (draft: string) => Promise<void>,
  { replaces = false } = {},
): Promise<void> {
  const target = join(skillsFolder(), name)
  const draft = join(skillsFolder(), DRAFT + randomBytes(6).toString('hex'))
  const old = join(skillsFolder(), REPLACED + name)
  try {
    await mkdir(draft, { recursive: true })
    await fill(draft)
    const isThere = await lstat(target).catch(unlessMissing)
    if (isThere && !replaces) throw failure('TAKEN', `Skill "${name}" already exists`)
    if (isThere) {
      await rm(old, { recursive: true, force: true })
      await rename(target, old)
    }
    try {
      await rename(draft, target)
    } catch (error) {
      if (isThere) await rename(old, target)
      throw error
    }
  } finally {
    await rm(draft, { recursive: true, force: true })
  }
  await discard(old)
}

export async function deleteFolder(folder: string): Promise<void> {
  const gone = join(skillsFolder(), DELETED + randomBytes(6).toString('hex'))
  await rename(folder, gone)
  await discard(gone)
}

/** Deletes a folder that was moved out of the way. What cannot be deleted now is deleted at the next start. */
async function discard(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch((error) =>
    console.warn('[Skills] An old folder could not be deleted yet:', error),
  )
}

/** Removes what a killed process has left behind. A skill that was about to be replaced is there again. */
export async function tidyUp(): Promise<void> {
  const names = (await readdir(skillsFolder()).catch(unlessMissing)) ?? []
  for (const name of names) {
    const folder = join(skillsFolder(), name)
    const replaced = name.startsWith(REPLACED) ? name.slice(REPLACED.length) : undefined
    if (replaced && !names.includes(replaced)) await rename(folder, join(skillsFolder(), replaced))
    else if (replaced || name.startsWith(DRAFT) || name.startsWith(DELETED)) await discard(folder)
  }
}

/** The names of all folders but the application's leftovers, also of those without a `SKILL.md`. */
export async function listSkillNames(): Promise<string[]> {
  const entries = (await listEntries(skillsFolder()).catch(unlessMissing)) ?? []
  return entries
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.zenthari-'))
    .map(({ name }) => name)
    .toSorted()
}

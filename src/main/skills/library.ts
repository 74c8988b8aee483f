/** The installed skills, and what the user does with them. */
import { existsSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { SkillInfo } from '#shared/services/skills.ts'
import { readUtf8 } from '../read-bytes.ts'
import { replaceFile } from '../replace-file.ts'
import { unlessMissing } from '../unless-missing.ts'
import { describeSkill, withoutHead } from './describe.ts'
import { failure } from './failure.ts'
import { findSkill, installFolder, listSkillNames, SKILL_FILE, skillsFolder } from './folders.ts'

/** No model takes in a longer text. */
const LONGEST_TEXT = 1024 * 1024

const readText = (folder: string) => readUtf8(join(folder, SKILL_FILE), LONGEST_TEXT)

/** A skill that cannot be read costs none of the others. */
export async function listSkills(builtIn: Set<string>): Promise<SkillInfo[]> {
  const skills = (await listSkillNames()).map(async (name) => {
    const text = await readText(join(skillsFolder(), name)).catch(() => undefined)
    if (text === undefined) return []
    return [{ name, description: describeSkill(text, name), isBuiltIn: builtIn.has(name) }]
  })
  return (await Promise.all(skills)).flat()
}

export async function requireSkill(name: string): Promise<string> {
  const folder = await findSkill(name)
  if (!folder) throw failure('MISSING', `Skill "${name}" not found`)
  return folder
}

export async function readSkill(name: string): Promise<string> {
  const folder = await requireSkill(name)
  const text = await readText(folder).catch(unlessMissing)
  if (text === null) throw failure('MISSING', `Skill "${name}" not found`)
  return text
}

/**
 * The page's fonts for Chinese, which skills get as well. They are not installed on Windows, which always has such fonts.
 */
const FONTS = fileURLToPath(
  new URL('../../../node_modules/@fontsource-variable/noto-sans-sc', import.meta.url),
)

export async function loadSkill(name: string) {
  const workingDirectory = join(skillsFolder(), name)
  const text = (await findSkill(name)) && (await readText(workingDirectory).catch(unlessMissing))
  if (typeof text !== 'string')
    throw new Error(`Skill "${name}" not found at ${join(workingDirectory, SKILL_FILE)}`)
  const fonts = existsSync(FONTS) ? FONTS : undefined
  return { content: withoutHead(text), workingDirectory, node: process.execPath, fonts }
}

export async function saveSkill(name: string, content: string): Promise<void> {
  await replaceFile(join(await requireSkill(name), SKILL_FILE), Buffer.from(content))
}

const FIRST_TEXT = '# Skill Instructions\n\nAdd detailed instructions for this skill.'

export async function createSkill(given: string, description?: string, content?: string): Promise<void> {
  const name = given
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9-]/g, '-')
  if (name.length < 2) throw new Error('Skill name must be at least 2 characters')
  // In the head of the file, a description is one line.
  const about = description?.replace(/\s+/g, ' ').trim() || 'Custom skill'
  const text = ['---', `name: ${name}`, `description: ${about}`, '---', '', content || FIRST_TEXT].join('\n')
  await installFolder(name, (draft) => writeFile(join(draft, SKILL_FILE), text))
}

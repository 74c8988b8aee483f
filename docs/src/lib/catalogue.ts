/** The catalogue of skills, from the files that `scripts/generate-skills-index.ts` has prepared. */
import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { SkillQuery } from './catalogue-addresses.ts'
import { CATALOGUE_FOLDER } from './settings.ts'

export interface SkillRecord {
  id: string
  name: string
  owner: string
  repo: string
  rank: number
  installs?: number
  /** The skill's page in the directory that it comes from. */
  url?: string
  github?: string
  description?: string
  /** The skill comes with the application, and has no repository of its own. */
  isBuiltIn?: boolean
}

export interface SkillPage {
  page: number
  pageSize: number
  totalPages: number
  total: number
  /** Best ranked first. */
  skills: SkillRecord[]
}

export interface SkillIndex {
  total: number
  totalPages: number
  pageSize: number
  owners: { name: string; count: number }[]
}

export const PAGE_SIZE = 100

export const readIndex = () => readJson<SkillIndex>('index.json')

/** A page of the whole catalogue. One that does not exist fails. */
export const readPage = (page: number) => readJson<SkillPage>('pages', `page-${page}.json`)

/** A page of the skills that fit the query. Past the last page it is the last one. */
export async function findSkills({ page, q, owner }: SkillQuery): Promise<SkillPage> {
  const { skills } = await readJson<{ skills: SkillRecord[] }>('skills.json')
  const sought = q.toLowerCase()
  const found = skills.filter(
    (skill) =>
      (!owner || skill.owner === owner) &&
      [skill.name, skill.owner, skill.repo, skill.description ?? ''].some((text) =>
        text.toLowerCase().includes(sought),
      ),
  )
  const totalPages = Math.ceil(found.length / PAGE_SIZE)
  const served = Math.min(page, Math.max(totalPages, 1))
  return {
    page: served,
    pageSize: PAGE_SIZE,
    totalPages,
    total: found.length,
    skills: found.slice((served - 1) * PAGE_SIZE, served * PAGE_SIZE),
  }
}

export async function findSkill(owner: string, repo: string, name: string): Promise<SkillRecord | undefined> {
  const { skills } = await readJson<{ skills: SkillRecord[] }>('skills.json')
  return skills.find((skill) => skill.owner === owner && skill.repo === repo && skill.name === name)
}

interface ReadFile {
  changed: number
  content: Promise<unknown>
}
const read = new Map<string, ReadFile>()

/** Parsing a long catalogue takes far longer than searching it, so each file is read again only once it has changed. */
async function readJson<Content>(...path: string[]): Promise<Content> {
  const file = join(/* turbopackIgnore: true */ CATALOGUE_FOLDER, ...path)
  const { mtimeMs } = await stat(file)
  const known = read.get(file)
  if (known?.changed === mtimeMs) return known.content as Promise<Content>

  const content = readFile(file, 'utf8').then(JSON.parse)
  read.set(file, { changed: mtimeMs, content })
  // A file that could not be read is read again the next time.
  content.catch(() => read.delete(file))
  return content
}

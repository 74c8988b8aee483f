/**
 * Prepares the catalogue of skills, before each build of the site and each start of its development server. The site shows
 * the skills that come with the application; with `CATALOGUE_FOLDER` it is the `skills.json` in that folder.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { RESOURCES } from '../../src/main/resources.ts'
import { copyBuiltInSkill } from '../../src/main/skills/built-in-files.ts'
import { PAGE_SIZE, type SkillIndex, type SkillPage, type SkillRecord } from '../src/lib/catalogue.ts'

const { CATALOGUE_FOLDER } = process.env
const folder = CATALOGUE_FOLDER || join(import.meta.dirname, '../public/skills')

if (!CATALOGUE_FOLDER) await copyBuiltIn()
await writeIndex()

async function copyBuiltIn() {
  const bundled = await readCatalogue<SkillRecord & { source_path: string; downloads: number }>(
    join(RESOURCES, 'skills-market/skills.json'),
  )
  // Built-in skills are in no ranking, and nobody counts their installations.
  const skills = bundled.map(({ downloads: _, ...skill }, place) => ({
    ...skill,
    rank: place + 1,
    isBuiltIn: true,
  }))
  const repositories = new Set(skills.map(({ owner, repo }) => join(folder, owner, repo)))
  for (const repository of repositories) await rm(repository, { recursive: true, force: true })
  for (const skill of skills) {
    const copy = join(folder, skill.owner, skill.repo, skill.name)
    await copyBuiltInSkill(skill.source_path, copy)
    await writeJson(join(copy, 'skill.json'), skill)
  }
  await writeJson(join(folder, 'skills.json'), { skills })
}

async function writeIndex() {
  const skills = await readCatalogue(join(folder, 'skills.json'))
  const total = skills.length
  const totalPages = Math.ceil(total / PAGE_SIZE)
  const owners = Map.groupBy(skills, ({ owner }) => owner)
    .entries()
    .map(([name, { length }]) => ({ name, count: length }))
    .toArray()
    .sort((one, other) => other.count - one.count)
  console.log(`${total} skills of ${owners.length} owners`)
  await writeJson(join(folder, 'index.json'), {
    total,
    totalPages,
    pageSize: PAGE_SIZE,
    owners,
  } satisfies SkillIndex)

  const pages = join(folder, 'pages')
  // An earlier catalogue may have had more pages, which would stay.
  await rm(pages, { recursive: true, force: true })
  await mkdir(pages, { recursive: true })
  for (let page = 1; page <= totalPages; page++) {
    const shown = skills.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE)
    const content: SkillPage = { page, pageSize: PAGE_SIZE, totalPages, total, skills: shown }
    await writeJson(join(pages, `page-${page}.json`), content)
    console.log(`pages/page-${page}.json: ${shown.length} skills`)
  }
  console.log(`${totalPages} pages`)
}

async function readCatalogue<Skill = SkillRecord>(file: string): Promise<Skill[]> {
  return JSON.parse(await readFile(file, 'utf8')).skills
}

function writeJson(file: string, content: unknown) {
  return writeFile(file, JSON.stringify(content, null, 2))
}

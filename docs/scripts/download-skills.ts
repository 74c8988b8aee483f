/**
 * Fetches the texts of the skills that lie in repositories elsewhere, into the folders from which the site offers them. Run
 * by hand; what is there already stays. `TOP_N` says for how many skills, from the top of the catalogue.
 */
import { existsSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { SkillRecord } from '../src/lib/catalogue.ts'
import { isFolderName } from '../src/lib/catalogue-files.ts'

const { CATALOGUE_FOLDER, RAW_HOST = 'https://raw.githubusercontent.com', TOP_N = '500' } = process.env
const folder = CATALOGUE_FOLDER || join(import.meta.dirname, '../public/skills')
const TIMEOUT_MS = 15_000
const PAUSE_MS = 100
const SHORTEST_TEXT = 10

const catalogue: { skills: SkillRecord[] } = JSON.parse(await readFile(join(folder, 'skills.json'), 'utf8'))
const skills = catalogue.skills.slice(0, Number(TOP_N))
const failed: string[] = []
for (const [place, skill] of skills.entries()) {
  if (!(await fetchSkill(skill))) failed.push(skill.id)
  if ((place + 1) % 50 === 0) report(place + 1)
}
report(skills.length)
for (const id of failed.slice(0, 20)) console.log(`  ${id}`)
if (failed.length > 20) console.log(`  and ${failed.length - 20} more`)

function report(done: number) {
  console.log(`${done} of ${skills.length}: ${done - failed.length} there, ${failed.length} failed`)
}

async function fetchSkill(skill: SkillRecord): Promise<boolean> {
  const { id, name, owner, repo, rank, installs, url, github } = skill
  // The catalogue is written by others: no name in it may lead out of the folder.
  if (![owner, repo, name].every(isFolderName)) return false
  const home = join(folder, owner, repo, name)
  if (existsSync(join(home, 'skill.json'))) return true

  const found = await findText(skill)
  await setTimeout(PAUSE_MS)
  if (!found) return false
  await mkdir(home, { recursive: true })
  await writeFile(join(home, basename(found.path)), found.text)
  const facts = { id, name, owner, repo, rank, installs, source_path: found.path, url, github }
  await writeFile(join(home, 'skill.json'), JSON.stringify(facts, null, 2))
  return true
}

async function findText({ owner, repo, name }: SkillRecord) {
  const paths = [
    `skills/${name}/SKILL.md`,
    `${name}/SKILL.md`,
    `skills/${name}.md`,
    `${name}.md`,
    `${name}/skill.md`,
    `${name}/index.md`,
    `skills/${name}/skill.md`,
    `skills/${name}/index.md`,
    `skills/${name}/README.md`,
    `${name}/README.md`,
  ]
  for (const path of paths) {
    for (const branch of ['main', 'master']) {
      const text = await fetchText([owner, repo, branch, ...path.split('/')])
      if (text && text.trim().length > SHORTEST_TEXT) return { path, text }
    }
  }
  return undefined
}

async function fetchText(path: string[]): Promise<string | undefined> {
  try {
    const answer = await fetch(`${RAW_HOST}/${path.map(encodeURIComponent).join('/')}`, {
      headers: { 'User-Agent': 'Zenthari-Skills-Downloader' },
      signal: AbortSignal.timeout(TIMEOUT_MS),
    })
    return answer.status === 200 ? await answer.text() : undefined
  } catch {
    // The text cannot be had from this path; the next one may have it.
    return undefined
  }
}

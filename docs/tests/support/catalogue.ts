/** A catalogue of skills by others, with their files, as it lies in the folder that `CATALOGUE_FOLDER` names. */
import { execFile } from 'node:child_process'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import type { SkillRecord } from '../../src/lib/catalogue.ts'

export interface Catalogue {
  folder: string
  write(path: string, content: string | Uint8Array): Promise<void>
  /** Runs one of the site's scripts on this catalogue, and returns what it printed. */
  run(script: string, env?: Record<string, string>): Promise<string>
  remove(): Promise<void>
}

export async function makeCatalogue(skills: SkillRecord[]): Promise<Catalogue> {
  const folder = await mkdtemp(join(tmpdir(), 'zenthari-catalogue-'))
  const catalogue: Catalogue = {
    folder,
    async write(path, content) {
      await mkdir(dirname(join(folder, path)), { recursive: true })
      await writeFile(join(folder, path), content)
    },
    async run(script, env) {
      const file = fileURLToPath(new URL(`../../scripts/${script}.ts`, import.meta.url))
      const { stdout } = await promisify(execFile)(process.execPath, [file], {
        env: { ...process.env, CATALOGUE_FOLDER: folder, ...env },
      })
      return stdout
    },
    remove: () => rm(folder, { recursive: true, force: true }),
  }
  await catalogue.write('skills.json', JSON.stringify({ skills }))
  await catalogue.run('generate-skills-index')
  return catalogue
}

/** Ten thousand skills of forty owners. The first owners have the most. */
export const manySkills = () =>
  Array.from({ length: 10_000 }, (_, place) =>
    makeSkill(`Skill-${place + 1}`, {
      owner: `owner-${Math.floor(place ** 2 / 2_500_000)}`,
      rank: place + 1,
    }),
  )

export function makeSkill(
  name: string,
  { owner = 'tidytables', repo = 'agent-skills', rank = 1 } = {},
): SkillRecord {
  return {
    id: `${owner}/${repo}/${name}`,
    name,
    owner,
    repo,
    rank,
    installs: 1250,
    url: `https://directory.example/${encodeURIComponent(name)}`,
    github: `https://github.com/${owner}/${repo}`,
  }
}

/** Makes folders that can be installed as skills, and scans them. */
import { mkdir, mkdtemp, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { SkillScanResult } from '#shared/services/skills.ts'
import type { Application } from './application.ts'

export async function makeFolder(
  home: string,
  name: string,
  files: Record<string, string | Buffer>,
): Promise<string> {
  const folder = join(await mkdtemp(join(home, 'source-')), name)
  for (const [path, content] of Object.entries(files)) {
    await mkdir(dirname(join(folder, path)), { recursive: true })
    await writeFile(join(folder, path), content)
  }
  return folder
}

/** What the host finds in a skill before its install. It looks through a copy, which stays aside. */
export async function scanFolder(app: Application, sourcePath: string): Promise<SkillScanResult> {
  const result = await app.invoke('SkillsService.scanSkill', { sourcePath })
  if (result.error !== undefined) throw new Error(result.error)
  return result
}

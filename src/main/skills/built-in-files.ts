/**
 * The files of the skills that come with the application. What several of them use stands in the resources once; wherever
 * one is copied to, its `scripts/shared` holds what it uses, since each is installed by itself.
 *
 * The web site uses this as well, without the application's packages.
 */
import { createHash } from 'node:crypto'
import { cp, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { RESOURCES } from '../resources.ts'
import { type FoundFile, listFiles } from './files.ts'

/** Sorted as they are found in an installed copy, since the fingerprint depends on the order. */
export async function listBuiltInFiles(skill: string, resources = RESOURCES): Promise<FoundFile[]> {
  const own = await listFiles(join(resources, 'skills', skill))
  const shared = await findShared(own, join(resources, 'skills-shared'))
  const files = [...own, ...shared.map((file) => ({ ...file, name: `scripts/shared/${file.name}` }))]
  const place = ({ name }: FoundFile) => name.replaceAll('/', '\0')
  return files.toSorted((one, other) => (place(one) < place(other) ? -1 : 1))
}

export async function copyBuiltInSkill(skill: string, target: string, resources = RESOURCES): Promise<void> {
  for (const { name, source } of await listBuiltInFiles(skill, resources))
    await cp(source, join(target, name), { preserveTimestamps: true })
}

/** The shared files that the skill's scripts import, or its text tells agents to run, with all that these import in turn. */
async function findShared(own: FoundFile[], folder: string): Promise<FoundFile[]> {
  const shared = await listFiles(folder)
  const texts = await Promise.all(own.map(({ source }) => readFile(source, 'utf8')))
  const used = new Set(shared.filter(({ name }) => texts.some((text) => text.includes(`shared/${name}`))))
  // The loop also reaches the files that it adds.
  for (const { source } of used) {
    const text = await readFile(source, 'utf8')
    for (const file of shared) if (text.includes(`'./${file.name}'`)) used.add(file)
  }
  return [...used]
}

let hashes: Promise<Set<string>> | undefined

/**
 * SHA-256 of each file that the application itself brings. The scan of a skill passes over a file with one of these hashes,
 * since no stranger has written it, and judges the others.
 */
export function findBuiltInHashes(): Promise<Set<string>> {
  hashes ??= Promise.all(['skills', 'skills-shared'].map((name) => listFiles(join(RESOURCES, name)))).then(
    async (found) => {
      const files = await Promise.all(found.flat().map(({ source }) => readFile(source)))
      return new Set(files.map((bytes) => createHash('sha256').update(bytes).digest('hex')))
    },
  )
  return hashes
}

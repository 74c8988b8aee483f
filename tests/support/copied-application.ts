/** A copy of the application, for what an update changes in it. */
import { cp, mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const ORIGINAL = fileURLToPath(new URL('../..', import.meta.url))

export interface CopiedApplication {
  folder: string
  entry: string
  /** Where it takes updates from, as a developer has it. */
  setFeed(address: string): Promise<void>
  /** As the set-up leaves it. */
  markInstalled(): Promise<void>
  remove(): Promise<void>
}

export async function copyApplication(): Promise<CopiedApplication> {
  // Windows lets only administrators make links: there it lies within the original, where it finds the packages.
  const hasLinks = process.platform !== 'win32'
  const place = hasLinks ? tmpdir() : join(ORIGINAL, 'dist')
  await mkdir(place, { recursive: true })
  const around = await mkdtemp(join(place, 'zenthari-copy-'))
  const folder = join(around, 'app')
  const shared = ['build', 'resources']
  for (const name of ['src/main', 'src/shared', 'package.json', ...(hasLinks ? [] : shared)])
    await cp(join(ORIGINAL, name), join(folder, name), { recursive: true })
  for (const name of hasLinks ? [...shared, 'node_modules'] : [])
    await symlink(join(ORIGINAL, name), join(folder, name))
  return {
    folder,
    entry: join(folder, 'src/main/index.ts'),
    setFeed: (address) =>
      writeFile(join(folder, 'dev-app-update.yml'), `provider: generic\nurl: ${address}\n`),
    markInstalled: () => writeFile(join(around, 'uninstall.exe'), ''),
    remove: () => rm(around, { recursive: true, force: true }),
  }
}

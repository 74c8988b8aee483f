/** A copy of the application, for what an update changes in it. */
import { cp, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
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
  const around = await mkdtemp(join(tmpdir(), 'zenthari-copy-'))
  const folder = join(around, 'app')
  for (const name of ['src/main', 'src/shared', 'package.json'])
    await cp(join(ORIGINAL, name), join(folder, name), { recursive: true })
  for (const name of ['build', 'node_modules', 'resources'])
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

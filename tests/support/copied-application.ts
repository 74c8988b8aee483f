/** A copy of the application that a test can have updated. */
import { cp, mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const ORIGINAL = fileURLToPath(new URL('../..', import.meta.url))

export interface CopiedApplication {
  folder: string
  entry: string
  /** Sets the address of the update server, in the file that developers use for it. */
  setFeed(address: string): Promise<void>
  /** Puts an uninstaller beside the copy, by which the application knows that it was installed. */
  markInstalled(): Promise<void>
  remove(): Promise<void>
}

export async function copyApplication(): Promise<CopiedApplication> {
  // Windows lets only administrators make links: there the copy lies within the original, where it finds the packages.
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

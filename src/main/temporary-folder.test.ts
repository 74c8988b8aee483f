/*
 * Lets the removal work on real folders within a temporary folder of the test's own, and asks the
 * file system what is left. Child processes that have already ended supply the ids of owners that
 * no longer run. The names alone decide in the first test, owner and mode in the second.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { chmod, chown, mkdir, mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { makeTemporaryFolder, removeLeftFolders } from './temporary-folder.ts'

/**
 * Works although the module is already imported, since that asks for `tmpdir()` at each call.
 * Windows reads TEMP or TMP, other systems read TMPDIR first. Child processes inherit the changed
 * variables and so use the same folder.
 */
async function useTemporaryFolder() {
  const folder = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) vi.stubEnv(name, folder)
  onTestFinished(async () => {
    vi.unstubAllEnvs()
    await rm(folder, { recursive: true })
  })
  return folder
}

test('what a process left that has ended is removed, and nothing else', async () => {
  const folder = await useTemporaryFolder()
  const own = basename(await makeTemporaryFolder('quorvane-uploads'))
  // Has a known prefix but no process id after it, so it counts as nobody's.
  await mkdir(join(folder, 'zenthari-skills-of-somebody'))
  const module = new URL('./temporary-folder.ts', import.meta.url)
  const make = `import('${module}').then(({ makeTemporaryFolder }) => makeTemporaryFolder('zenthari-skills'))`
  // Returns only once the child has ended, so the id in its folder's name belongs to no running
  // process.
  execFileSync(process.execPath, ['-e', make])
  expect(await readdir(folder)).toHaveLength(3)
  await removeLeftFolders()
  expect((await readdir(folder)).sort()).toEqual([own, 'zenthari-skills-of-somebody'])
})

test.skipIf(process.platform === 'win32')('what another user could change meanwhile stays', async () => {
  const folder = await useTemporaryFolder()
  const { pid } = spawnSync(process.execPath, ['--version'])
  const make = async (name: string, mode: number) => {
    const path = join(folder, `zenthari-skills-${pid}-${name}`)
    await mkdir(path)
    await chmod(path, mode)
    return path
  }
  await make('own', 0o700)
  // The mode alone keeps this one: 0o777 & 0o077 is 0o077, while 0o700 gives 0 and lets the folder
  // go.
  const left = [await make('open', 0o777)]
  // Only root can give a folder away.
  if (process.getuid?.() === 0) {
    // Has the mode of the folder that is removed, so only its foreign owner can save it.
    left.push(await make('other', 0o700))
    await chown(left[1] as string, 65534, 65534)
  }
  await removeLeftFolders()
  expect((await readdir(folder)).sort()).toEqual(left.map((path) => basename(path)).sort())
})

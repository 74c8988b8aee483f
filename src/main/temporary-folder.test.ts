import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { makeTemporaryFolder, removeLeftFolders } from './temporary-folder.ts'

test('what a process left that has ended is removed, and nothing else', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) vi.stubEnv(name, folder)
  const own = basename(await makeTemporaryFolder('quorvane-uploads'))
  await mkdir(join(folder, 'zenthari-skills-of-somebody'))
  const module = new URL('./temporary-folder.ts', import.meta.url)
  const make = `import('${module}').then(({ makeTemporaryFolder }) => makeTemporaryFolder('zenthari-skills'))`
  execFileSync(process.execPath, ['-e', make])
  expect(await readdir(folder)).toHaveLength(3)
  await removeLeftFolders()
  expect((await readdir(folder)).sort()).toEqual([own, 'zenthari-skills-of-somebody'])
})

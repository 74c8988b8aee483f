import { mkdir, mkdtemp, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTreeWatches } from './start-watch.ts'

// Every system can watch a folder with all that lies in it; only Windows has to. Wine reports no changes in inner folders.
test('one watch tells each who asks what has changed at its path', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
  const at = (name: string) => join(folder, name)
  const startWatch = createTreeWatches()
  const heard = new Set<string>()
  const failed = (error: Error) => expect.fail(String(error))
  try {
    await mkdir(at('Old/inner'), { recursive: true })
    await writeFile(at('Old/inner/a.txt'), '1')
    const names = ['', 'Old', 'old/inner', 'Old/inner/a.txt', 'other']
    const watches = names.map((name) => startWatch(at(name), { changed: () => heard.add(name), failed }))
    await writeFile(at('Old/inner/a.txt'), '2')
    await expect.poll(() => [...heard]).toEqual(expect.arrayContaining(['old/inner', 'Old/inner/a.txt']))
    expect(heard).not.toContain('other')
    // The first listener is closed, and the others still hear of changes.
    watches[0]?.close()
    heard.clear()
    await rename(at('Old'), at('new'))
    await expect.poll(() => [...heard]).toContain('Old')
    expect(heard).not.toContain('')
    for (const watch of watches.slice(1)) watch.close()
  } finally {
    await rm(folder, { recursive: true })
  }
})

/*
 * Checks that folders and files are still told apart when Node reports each directory entry as a
 * link. A small module, held in a data URL, overrides the type methods of `Dirent`; what `lstat`
 * answers is a `Stats` object and keeps telling the truth. The first test loads that module into a
 * started application and asks its file services, the second loads it into the test's own process
 * and packs a folder directly.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import JSZip from 'jszip'
import { expect, test } from 'vitest'
import { unpackFolder } from '#shared/packed-folder.ts'
import { startApplication } from '#tests/support/application.ts'
import { packFolder } from './ssh/pack-folder.ts'

/** Makes Node call every entry a link, as it does on Windows with all that OneDrive keeps. */
const TOLD_AS_LINKS = `data:text/javascript,${encodeURIComponent(`
  import { Dirent } from 'node:fs'
  Object.assign(Dirent.prototype, { isSymbolicLink: () => true, isDirectory: () => false, isFile: () => false })
`)}`

test('what OneDrive keeps is listed, found and searched as what it is', async () => {
  // `--import` runs the module before the application's own code, so no listing there sees the
  // real types.
  const app = await startApplication({ env: { NODE_OPTIONS: `--import=${TOLD_AS_LINKS}` } })
  try {
    const path = join(app.home, 'Desktop')
    await mkdir(join(path, 'inner'), { recursive: true })
    await writeFile(join(path, 'inner/a.txt'), 'needle')
    const listed = await app.invoke('FsService.listDir', { path })
    // An answer without `names` makes this `false`, which fails the match.
    expect('names' in listed && unpackFolder(listed)).toMatchObject([{ name: 'inner', type: 'directory' }])
    expect(await app.invoke('FsService.grepFiles', { path, pattern: 'needle' })).toMatchObject({
      results: [{ file: join('inner', 'a.txt') }],
    })
    expect(await app.invoke('FsService.globFiles', { path, pattern: '**/*.txt' })).toMatchObject({
      paths: [join('inner', 'a.txt')],
    })
    expect(await app.invoke('FsService.listDesktopDirectories')).toMatchObject({
      directories: [{ name: 'Desktop' }, { name: 'inner' }],
    })
  } finally {
    await app.close()
  }
})

test('what OneDrive keeps can be uploaded', async () => {
  // `packFolder` runs in this process, so `Dirent` is changed here, and stays so for whatever runs
  // afterwards.
  await import(/* @vite-ignore */ TOLD_AS_LINKS)
  const folder = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
  try {
    await mkdir(join(folder, 'sent/inner'), { recursive: true })
    await writeFile(join(folder, 'sent/inner/a.txt'), 'text')
    const archive = join(folder, 'sent.zip')
    const { signal } = new AbortController()
    const counts: number[] = []
    await packFolder(join(folder, 'sent'), archive, {
      signal,
      umask: 0,
      onPacked: (_more, total) => counts.push(total),
    })
    const { files } = await JSZip.loadAsync(await readFile(archive))
    // The order counts too: a folder comes before what lies in it.
    expect(Object.keys(files)).toEqual(['inner/', 'inner/a.txt'])
    expect(counts).toEqual([2, 2])
  } finally {
    await rm(folder, { recursive: true })
  }
})

/*
 * Starts the whole application with a shell script named xdg-open ahead of the system's folders in
 * PATH, then asks it to open local paths. Outcomes are read from the answer, which is undefined or
 * carries a code, and from told.txt, where the script writes what reached it.
 */
import { mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, test } from 'vitest'
import { startApplication } from '#tests/support/application.ts'

test.runIf(process.platform === 'linux')('what opens a file gets nothing that npm has set', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
  const told = join(folder, 'told.txt')
  await writeFile(join(folder, 'xdg-open'), `#!/bin/sh\nenv >"${told}"\n`, { mode: 0o755 })
  const own = join(import.meta.dirname, '../../../node_modules/.bin')
  const path = [own, folder, '/usr/bin', '/bin']
  const app = await startApplication({ env: { PATH: path.join(delimiter), npm_config_prefix: '/usr' } })
  try {
    expect(await app.invoke('ShellService.openLocalPath', folder)).toBeUndefined()
    expect(await app.invoke('ShellService.openLocalPath', join(folder, 'gone'))).toMatchObject({
      code: 'ENOENT',
    })
    const lines = (await readFile(told, 'utf8')).split('\n')
    // Of the four folders only the first, node_modules/.bin, must be gone. The filter also keeps
    // npm_ lines, so a lone PATH line shows that npm_config_prefix was not passed on.
    expect(lines.filter((line) => /^(PATH|npm_)/.test(line))).toEqual([`PATH=${path.slice(1).join(':')}`])
  } finally {
    await app.close()
    await rm(folder, { recursive: true })
  }
})

test.runIf(process.platform === 'linux')('pictures and documents are opened, and no programs', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
  const told = join(folder, 'told.txt')
  await writeFile(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" >>"${told}"\n`, { mode: 0o755 })
  const app = await startApplication({ env: { PATH: `${folder}:/usr/bin:/bin` } })
  const open = async (name: string) => app.invoke('ShellService.openLocalPath', join(folder, name))
  try {
    const shown = [
      'large.PNG',
      'report.pdf',
      'letter.doc',
      'photos.zip',
      'book.epub',
      'SELF.txt',
      'cars.csv',
      'car.csv',
    ]
    const programs = ['plan.hta', 'plan.command', 'plan.png.lnk', 'plan.png.', 'plan']
    // The programs get the same GIF bytes as the pictures, so only their names can have them
    // refused.
    for (const name of [...shown, ...programs]) await writeFile(join(folder, name), 'GIF89a')
    // Signature and filler make the 30 bytes that a ZIP entry has before its name. With
    // container.xml there the file must open; with MANIFEST.MF, as in archive.et below, it must
    // not.
    await writeFile(join(folder, 'book.epub'), `PK\x03\x04${'-'.repeat(26)}META-INF/container.xml`)
    await writeFile(join(folder, 'SELF.txt'), 'SELF')
    // Text may begin with MZ like a Windows program, whether it has 144 bytes or, as in car.csv,
    // 16.
    await writeFile(join(folder, 'cars.csv'), 'MZ-AB 123;Mainz\n'.repeat(9))
    await writeFile(join(folder, 'car.csv'), 'MZ-AB 123;Mainz\n')
    // The link's own name is that of a picture, so the refusal must come from its target.
    await symlink('plan.command', join(folder, 'link.png'))
    const disguised = {
      'photo.png': 'MZ\0',
      'letter.ofd': '\x7fELF',
      'notes.epub': '#!/bin/sh',
      'plan.ofd': '# Plan\n[Desktop Entry]\nExec=touch x',
      'archive.et': `PK\x03\x04${'-'.repeat(26)}META-INF/MANIFEST.MF`,
    }
    for (const [name, content] of Object.entries(disguised)) await writeFile(join(folder, name), content)
    for (const name of shown) expect(await open(name)).toBeUndefined()
    for (const name of [...programs, 'link.png', ...Object.keys(disguised)])
      expect(await open(name)).toMatchObject({ code: 'MAY_RUN' })
    // The script adds a line per call, so a refused file that still reached it would show up here.
    expect(await readFile(told, 'utf8')).toBe(shown.map((name) => `${join(folder, name)}\n`).join(''))
  } finally {
    await app.close()
    await rm(folder, { recursive: true })
  }
})

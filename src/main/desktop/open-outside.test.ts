import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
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
    expect(lines.filter((line) => /^(PATH|npm_)/.test(line))).toEqual([`PATH=${path.slice(1).join(':')}`])
  } finally {
    await app.close()
    await rm(folder, { recursive: true })
  }
})

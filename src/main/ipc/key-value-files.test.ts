import { spawnSync } from 'node:child_process'
import { mkdir, mkdtemp, readdir, readFile, rmdir, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { type Application, startApplication } from '../../../tests/support/application.ts'

let app: Application
afterEach(() => app.close())

/** Starts the application on a data directory that holds these files. */
async function startWith(files: Record<string, string>) {
  const home = await mkdtemp(join(tmpdir(), 'zenthari-settings-'))
  await mkdir(join(home, '.Zenthari'))
  for (const [name, text] of Object.entries(files)) await writeFile(join(home, '.Zenthari', name), text)
  app = await startApplication({ home })
  return { file: (name: string) => readFile(join(app.dataDir, name), 'utf8') }
}

test('an entry comes back as it was stored, and one without a value leaves the file', async () => {
  const { file } = await startWith({})
  expect(await app.invoke('SettingsFile.get')).toEqual({})
  const envelope = { state: { theme: 'dark', list: [1, null, 'x'] }, version: 0 }
  await app.invoke('SettingsFile.set', { key: 'store', value: envelope })
  await app.invoke('SettingsFile.set', { key: 'text', value: 'x' })
  await app.invoke('ConfigStore.set', { key: 'other', value: 1 })
  expect(await app.invoke('SettingsFile.get', 'store')).toEqual(envelope)
  expect(await app.invoke('SettingsFile.get', 'constructor')).toBeUndefined()
  expect(await app.invoke('SettingsFile.set', { key: 'store', value: undefined })).toEqual({ success: true })
  expect(await file('settings.json')).toBe('{\n  "text": "x"\n}')
  expect(await file('config.json')).toBe('{\n  "other": 1\n}')
})

test('a file that cannot be parsed reads as empty and is kept beside the new one', async () => {
  const broken = '{ "providers": ["precious"], }'
  const { file } = await startWith({ 'config.json': broken })
  expect(await app.invoke('ConfigStore.get')).toEqual({})
  await app.invoke('ConfigStore.set', { key: 'a', value: 1 })
  expect(await file('config.json')).toBe('{\n  "a": 1\n}')
  const kept = (await readdir(app.dataDir)).filter((name) => name.startsWith('config.damaged-'))
  expect(await Promise.all(kept.map(file))).toEqual([broken])
})

test('what could not be read for a moment is not replaced by the defaults that followed', async () => {
  await startWith({})
  const path = join(app.dataDir, 'settings.json')
  await mkdir(path)
  expect(await app.invoke('SettingsFile.get', 'store')).toBeUndefined()
  expect(await app.invoke('SettingsFile.set', { key: 'store', value: 'default' })).toMatchObject({
    success: false,
  })
  await rmdir(path)
  await writeFile(path, '{"store":"mine"}')
  expect(await app.invoke('SettingsFile.set', { key: 'store', value: 'default' })).toMatchObject({
    success: false,
  })
  expect(await app.invoke('SettingsFile.get', 'store')).toBe('mine')
  expect(await app.invoke('SettingsFile.set', { key: 'store', value: 'new' })).toEqual({ success: true })
})

test.runIf(process.platform === 'linux')('a write that breaks off leaves the file as it was', async () => {
  const { file } = await startWith({ 'linked.json': '{"store":"mine"}' })
  await symlink('linked.json', join(app.dataDir, 'settings.json'))
  await app.invoke('SettingsFile.set', { key: 'other', value: 1 })
  const before = await file('linked.json')
  expect(JSON.parse(before)).toEqual({ store: 'mine', other: 1 })

  // No file may grow beyond this: the write fails in the middle, as on a full disk.
  spawnSync('prlimit', ['--pid', `${app.process.pid}`, '--fsize=5000'])
  const answer = await app.invoke('SettingsFile.set', { key: 'store', value: 'x'.repeat(9000) })
  expect(answer).toEqual({ success: false, error: expect.stringContaining('EFBIG') })
  expect(await file('linked.json')).toBe(before)
  expect(await readdir(app.dataDir)).not.toContain('linked.json.new')
})

/*
 * Starts the application once and calls its stores the way a window would, then compares the
 * answers with the files in its data folder. The tests share that application and folder and run
 * in order, so each must overwrite or remove what an earlier one left behind if that would disturb
 * it. The last test lowers the file size limit of the running process and does not raise it again,
 * so a test that writes more has to come before it.
 */
import { spawnSync } from 'node:child_process'
import { mkdir, readdir, readFile, rm, rmdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from '#tests/support/application.ts'

let app: Application
beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())

/**
 * A function, since `app` has no value until `beforeAll` has run.
 */
const path = (name: string) => join(app.dataDir, name)
const read = (name: string) => readFile(path(name), 'utf8')

test('an entry comes back as it was stored, and one without a value leaves the file', async () => {
  expect(await app.invoke('SettingsFile.get')).toEqual({})
  const envelope = { state: { theme: 'dark', list: [1, null, 'x'] }, version: 0 }
  // Both calls go out at once and change the same file. If each read the old content before the
  // other had written, one of the two entries would be lost.
  await Promise.all([
    app.invoke('SettingsFile.set', { key: 'store', value: envelope }),
    app.invoke('SettingsFile.set', { key: 'text', value: 'x' }),
  ])
  await app.invoke('ConfigStore.set', { key: 'other', value: 1 })
  expect(await app.invoke('SettingsFile.get', 'store')).toEqual(envelope)
  // Every plain object inherits `constructor`, so a lookup that did not ask for own keys would
  // answer with a function here.
  expect(await app.invoke('SettingsFile.get', 'constructor')).toBeUndefined()
  expect(await app.invoke('SettingsFile.set', { key: 'store', value: undefined })).toEqual({ success: true })
  expect(await read('settings.json')).toBe('{\n  "text": "x"\n}')
  expect(await read('config.json')).toBe('{\n  "other": 1\n}')
})

// In the first case it is the comma before the closing brace that `JSON.parse` refuses.
test.each([
  ['cannot be parsed', '{ "providers": ["precious"], }'],
  ['has lost all that it held', ''],
])(
  'a file that %s reads as empty, is kept beside the new one, and the user is told',
  async (_name, broken) => {
    await writeFile(path('config.json'), broken)
    const notices: unknown[] = []
    app.on('DamagedFiles.setAside', (notice) => notices.push(notice))
    expect(await app.invoke('ConfigStore.get')).toEqual({})
    await app.invoke('ConfigStore.set', { key: 'a', value: 1 })
    expect(await read('config.json')).toBe('{\n  "a": 1\n}')
    const kept = (await readdir(app.dataDir)).filter((name) => name.startsWith('config.damaged-'))
    expect(await Promise.all(kept.map(read))).toEqual([broken])
    expect(notices).toEqual([{ content: 'settings', keptAs: path(kept[0] ?? '') }])
    // Without this, the next case would find two kept files where it expects one.
    await rm(path(kept[0] ?? ''))
  },
)

test('what could not be read for a moment is not replaced by the defaults that followed', async () => {
  await app.invoke('SettingsFile.set', { key: 'store', value: 'mine' })
  const text = await read('settings.json')
  await rm(path('settings.json'))
  // A folder in the file's place makes reading fail although something is there, which differs
  // from a file that is missing.
  await mkdir(path('settings.json'))
  expect(await app.invoke('SettingsFile.get', 'store')).toBeUndefined()
  await rmdir(path('settings.json'))
  await writeFile(path('settings.json'), text)
  // Stands for a caller that took the failed read for an empty store and now saves its defaults.
  const answer = await app.invoke('SettingsFile.set', { key: 'store', value: 'default' })
  expect(answer).toEqual({ success: false, error: expect.stringContaining('could not be read') })
  expect(await app.invoke('SettingsFile.get', 'store')).toBe('mine')
  expect(await app.invoke('SettingsFile.set', { key: 'store', value: 'new' })).toEqual({ success: true })
})

test('what sub-agents have done leaves the settings of earlier versions, however much it is', async () => {
  // Some 19 million characters, with quotes, braces and commas inside the string: whoever cuts
  // this entry out as text must not take them for the structure around it.
  const work = { state: { completedSubAgents: { a: '105,230,{"b":[7]},\n'.repeat(1_000_000) } }, version: 0 }
  const settings = { state: { theme: 'dark' }, version: 0 }
  const stored = { 'mendril-settings': settings, 'Zenthari-agent': work }
  await writeFile(path('settings.json'), JSON.stringify(stored))
  expect(await app.invoke('SettingsFile.get', 'mendril-settings')).toEqual(settings)
  expect(await app.invoke('SubAgentFile.get', 'Zenthari-agent')).toEqual(work)
  expect(JSON.parse(await read('settings.json'))).toEqual({ 'mendril-settings': settings })
  // The entry has left `settings.json` by now, so this answer must come from where it was moved.
  expect(await app.invoke('SubAgentFile.get', 'Zenthari-agent')).toEqual(work)
  // The user has gone back to an earlier version for a while.
  await writeFile(path('settings.json'), '{"Zenthari-agent":"newer"}')
  expect(await app.invoke('SubAgentFile.get', 'Zenthari-agent')).toBe('newer')
  expect((await readdir(app.dataDir)).filter((name) => name.includes('damaged'))).toEqual([])
})

test.runIf(process.platform === 'linux')('a write that breaks off leaves the file as it was', async () => {
  // Some people keep their settings elsewhere and link to them from here.
  await writeFile(path('linked.json'), '{"store":"mine"}')
  await rm(path('settings.json'), { force: true })
  await symlink('linked.json', path('settings.json'))
  await app.invoke('SettingsFile.set', { key: 'other', value: 1 })
  const before = await read('linked.json')
  const files = await readdir(app.dataDir)
  expect(JSON.parse(before)).toEqual({ store: 'mine', other: 1 })

  // No file may grow beyond this: the write fails in the middle, as on a full disk.
  spawnSync('prlimit', ['--pid', `${app.process.pid}`, '--fsize=5000'])
  const answer = await app.invoke('SettingsFile.set', { key: 'store', value: 'x'.repeat(9000) })
  expect(answer).toMatchObject({ success: false, code: 'EFBIG' })
  expect(await read('linked.json')).toBe(before)
  // The same list of names shows that the failed write left no partial file behind.
  expect(await readdir(app.dataDir)).toEqual(files)
})

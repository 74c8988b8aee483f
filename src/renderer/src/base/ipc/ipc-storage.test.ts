/*
 * Runs the file storages against a started application and reads the JSON files in its data
 * directory to see what was stored. The tests share that application and its settings.json, so
 * each row of the first one has to leave the file without its key.
 */
import { mkdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'

let app: Application
let storage: typeof import('./ipc-storage.ts')

beforeAll(async () => {
  app = await startApplicationForPage()
  storage = await import('./ipc-storage.ts')
})
afterAll(() => app.close())

test.each([
  ['a store', '{"state":{"theme":"dark"},"version":0}', { state: { theme: 'dark' }, version: 0 }],
  ['a text that is no JSON', 'plain {text', 'plain {text'],
])('the file holds %s as it is, and the store gets its text back', async (_what, text, value) => {
  const { ipcStorage, configStorage } = storage
  const readValues = async (name: string) => JSON.parse(await readFile(join(app.dataDir, name), 'utf8'))
  expect(await ipcStorage.getItem('key')).toBeNull()
  await Promise.all([ipcStorage.setItem('key', text), configStorage.setItem('other', text)])
  expect(await readValues('settings.json')).toEqual({ key: value })
  expect(await readValues('config.json')).toEqual({ other: value })
  expect(await ipcStorage.getItem('key')).toBe(text)
  // Stores undefined, which drops the key; the next row expects null at its start.
  await ipcStorage.removeItem('key')
  expect(await readValues('settings.json')).toEqual({})
})

test('what the file cannot take is saved later, and the user knows until then', async () => {
  const { useUnsavedStore } = await import('./background-writes.ts')
  const file = join(app.dataDir, 'settings.json')
  await rm(file, { force: true })
  // A directory in the file's place makes writes fail. setItem still resolves, as it only logs the
  // failure and leaves the retries to the background writer.
  await mkdir(file)
  await storage.ipcStorage.setItem('key', 'first')
  await storage.ipcStorage.setItem('key', 'latest')
  await vi.waitFor(() => expect(useUnsavedStore.getState().unsaved).toHaveProperty('key'), SOON)
  await rm(file, { recursive: true })
  await vi.waitFor(() => expect(useUnsavedStore.getState().unsaved).toEqual({}), SOON)
  // A retry sends the value held when it runs, so 'first' is never stored.
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual({ key: 'latest' })
})

test('of a long history only the latest entries go into the file', () => {
  const long = (letter: string) => letter.repeat(900_000)
  const history = [long('a'), long('b'), long('c'), 'd']
  // Counted from the end with quotes: 3, 900,005, 1,800,007, then 2,700,009, which passes
  // 2,000,000, so only the first entry goes.
  expect(storage.fitIntoFile(history)).toEqual(history.slice(1))
  expect(storage.fitIntoFile(['a', 'b'])).toEqual(['a', 'b'])
})

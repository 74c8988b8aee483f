/*
 * Opens the list of bots on a `plugins.json` that each test writes itself, in a home folder of its
 * own, and checks what comes back. One test looks at how damaged records are mended, the other at
 * where the key in an address is kept. Both rely on `open` having moved the home folder before the
 * list asks for its path.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startKeyring } from '#tests/support/keyring.ts'
import { openBotList } from './bot-list.ts'

const whole = {
  id: 'whole',
  type: 'telegram-bot',
  name: 'Anna',
  enabled: true,
  userSystemPrompt: '',
  config: {},
  createdAt: 1,
}

async function open(bots: unknown[]) {
  const home = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
  onTestFinished(() => rm(home, { recursive: true }))
  // Node's `homedir` reads `HOME` on Unix and `USERPROFILE` on Windows, so the user's real bots
  // stay untouched.
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home)
  vi.stubEnv('USERPROFILE', home)
  const file = join(home, '.Zenthari/plugins.json')
  await mkdir(join(home, '.Zenthari'))
  await writeFile(file, JSON.stringify(bots))
  return { file, list: openBotList({ whenStopping: () => undefined }) }
}

test('a broken record is completed, allows nothing that it does not say, and costs none of its neighbours', async () => {
  const permissions = { allowShell: 'yes', allowReadHome: true, readablePathPrefixes: [7, '/docs', null] }
  const broken = { id: 'broken', type: ['x'], enabled: 'no', config: 'key', permissions, features: null }
  const { list } = await open([null, broken, { ...whole, id: 'nameless', name: undefined }, whole])
  // 'yes' is no boolean and 7 no path, so both are left out. A type that is no text becomes '',
  // which no platform has, so the name falls back to 'Bot'.
  expect(await list.read()).toEqual([
    {
      ...{ ...whole, id: 'broken', type: '', name: 'Bot', enabled: false, createdAt: 0 },
      permissions: { allowReadHome: true, readablePathPrefixes: ['/docs'] },
    },
    { ...whole, id: 'nameless', name: 'Telegram Bot' },
    whole,
  ])
})

test('the key in the address of a relay is in no file, and goes to no other relay', async () => {
  const keyring = await startKeyring()
  onTestFinished(keyring.close)
  for (const [name, value] of Object.entries(keyring.env)) vi.stubEnv(name, value)
  const wsUrl = 'wss://relay.example/ws?key=geheim'
  const { file, list } = await open([{ ...whole, config: { wsUrl } }])
  // `list` passes the records through `change`, after which the file holds the address without its
  // key.
  await list.list()
  const text = await readFile(file, 'utf8')
  expect(text).toContain('wss://relay.example/ws?key=')
  expect(text).not.toContain('geheim')
  expect((await list.find('whole'))?.config.wsUrl).toBe(wsUrl)
  await writeFile(file, text.replace('relay.example', 'other.example'))
  expect((await list.find('whole'))?.config.wsUrl).toBe('wss://other.example/ws?key=')
})

import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openBotList } from './bot-list.ts'

test('a broken record is completed, allows nothing that it does not say, and costs none of its neighbours', async () => {
  const home = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
  onTestFinished(() => rm(home, { recursive: true }))
  vi.stubEnv('HOME', home)
  vi.stubEnv('USERPROFILE', home)
  const whole = {
    id: 'whole',
    type: 'telegram-bot',
    name: 'Anna',
    enabled: true,
    userSystemPrompt: '',
    config: {},
    createdAt: 1,
  }
  const permissions = { allowShell: 'yes', allowReadHome: true, readablePathPrefixes: [7, '/docs', null] }
  const broken = { id: 'broken', type: ['x'], enabled: 'no', config: 'key', permissions, features: null }
  await mkdir(join(home, '.Zenthari'))
  const file = JSON.stringify([null, broken, { ...whole, id: 'nameless', name: undefined }, whole])
  await writeFile(join(home, '.Zenthari/plugins.json'), file)
  expect(await openBotList({ whenStopping: () => undefined }).read()).toEqual([
    {
      ...{ ...whole, id: 'broken', type: '', name: 'Bot', enabled: false, createdAt: 0 },
      permissions: { allowReadHome: true, readablePathPrefixes: ['/docs'] },
    },
    { ...whole, id: 'nameless', name: 'Telegram Bot' },
    whole,
  ])
})

import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from '../peers/model-server/model-server.ts'
import type { Step, WireFormat } from '../peers/model-server/script.ts'
import { type Application, startApplication } from '../support/application.ts'
import { openWindow, sendMessage, startBrowser } from '../support/browser.ts'

/** Of the agent, on a machine where other tests run beside it. */
const FIFTY_ROUNDS_MS = 80_000

const FORMATS: WireFormat[] = ['anthropic', 'openai-chat', 'openai-responses']

let browser: Browser
let model: ModelServer
let app: Application
let folder: string
beforeAll(async () => {
  ;[browser, model, folder] = await Promise.all([
    startBrowser(),
    startModelServer(),
    mkdtemp(join(tmpdir(), 'zenthari-work-')),
  ])
  app = await startApplication({ files: settingsFor(model.address) })
  model.nameConversations('Named')
  for (const format of FORMATS) {
    const session = { id: format, title: `Work by ${format}`, mode: 'code', createdAt: 1, updatedAt: 1 }
    const choice = { providerId: format, modelId: 'scripted', workingFolder: join(folder, format) }
    await app.invoke('DbService.createSession', { ...session, ...choice })
  }
})
afterAll(() =>
  Promise.all([browser.close(), model.close(), app.close(), rm(folder, { recursive: true, force: true })]),
)

/** One provider for each format; none needs a key, since keys would go with the first host. */
function settingsFor(address: string) {
  const providers = FORMATS.map((type) => ({
    id: type,
    name: type,
    type,
    apiKey: '',
    requiresApiKey: false,
    baseUrl: type === 'anthropic' ? address : `${address}/v1`,
    enabled: true,
    models: [{ id: 'scripted', name: 'scripted', enabled: true }],
    createdAt: 0,
  }))
  const state = { providers, activeProviderId: FORMATS[0], activeModelId: 'scripted' }
  return {
    'config.json': JSON.stringify({ 'Zenthari-providers': { state, version: 0 } }),
    'settings.json': JSON.stringify({ 'mendril-settings': { state: { autoApprove: true }, version: 0 } }),
  }
}

/** The list waits a moment for a second click; until then the composer is that of the conversation before. */
async function open(page: Page, name: string) {
  await page.getByRole('button', { name }).click()
  await page.locator('[aria-current=true]', { hasText: name }).waitFor()
}

const readStored = (format: string) => {
  const disk = new DatabaseSync(join(app.dataDir, 'data.db'), { readOnly: true, timeout: 5000 })
  const rows = disk
    .prepare('SELECT role, content FROM messages WHERE session_id = ? ORDER BY sort_order')
    .all(format)
  disk.close()
  return rows.map(({ role, content }) => ({ role, content: JSON.parse(String(content)) }))
}

test.each(FORMATS)(
  '%s: a hundred rounds, stopped and taken up again, leave what they should',
  async (format) => {
    const page = await openWindow(browser, app.address)
    await open(page, `Work by ${format}`)
    const write = (round: number): Step[] => [
      { text: `Round ${round}. ` },
      { tool: 'Write', input: { file_path: `${round}.txt`, content: `${round}` } },
    ]
    let round = 0
    model.setScript(() => (++round === 51 ? [{ text: 'I look around.' }, { wait: 'forever' }] : write(round)))
    await sendMessage(page, 'Write a hundred files')
    await page.getByText('I look around.').waitFor({ timeout: FIFTY_ROUNDS_MS })
    const { hungUp } = model.requests.at(-1) ?? {}
    await page.getByRole('button', { name: '停止' }).click()
    await hungUp

    model.setScript(() => (++round > 101 ? [{ text: 'All written.' }] : write(round - 1)))
    await sendMessage(page, 'Go on')
    await page.getByText('All written.').waitFor({ timeout: FIFTY_ROUNDS_MS })
    await page.close()

    expect(await readdir(join(folder, format))).toHaveLength(100)
    const readBlocks = () =>
      readStored(format).map(({ content }) => (typeof content === 'string' ? content : content.length))
    await expect
      .poll(readBlocks)
      .toEqual([
        'Write a hundred files',
        101,
        ...Array.from({ length: 50 }, () => 1),
        'Go on',
        101,
        ...Array.from({ length: 50 }, () => 1),
      ])
    const calls = readStored(format)
      .flatMap(({ content }) => content)
      .filter(({ type }) => type === 'tool_use')
    expect(calls.map(({ input }) => input.content)).toEqual(
      Array.from({ length: 100 }, (_, at) => `${at + 1}`),
    )
  },
)

test('killed in the middle of a call and opened again, every provider takes the next message', async () => {
  const page = await openWindow(browser, app.address)
  for (const format of FORMATS) {
    await open(page, `Work by ${format}`)
    model.setScript([{ text: 'I sleep.' }, { tool: 'Bash', input: { command: 'sleep 60' } }])
    await sendMessage(page, 'Sleep')
    await page.getByText('I sleep.').waitFor()
  }
  await expect
    .poll(() => FORMATS.every((format) => JSON.stringify(readStored(format)).includes('sleep 60')))
    .toBe(true)
  app.process.kill('SIGKILL')
  await page.close()

  app = await startApplication({ home: app.home })
  const again = await openWindow(browser, app.address)
  model.setScript([{ text: 'I am awake.' }])
  for (const format of FORMATS) {
    await open(again, `Work by ${format}`)
    await sendMessage(again, 'Are you there?')
    await again.getByText('I am awake.').waitFor()
  }
})

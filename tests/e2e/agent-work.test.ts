import { once } from 'node:events'
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { blocksOf, type UnifiedMessage } from '#renderer/base/api/messages.ts'
import { pairToolCalls } from '#renderer/base/api/tool-call-pairs.ts'
import { type ModelServer, startModelServer } from '../peers/model-server/model-server.ts'
import { readConversation } from '../peers/model-server/read-conversation.ts'
import type { ReceivedRequest, Step, WireFormat } from '../peers/model-server/script.ts'
import { type Application, startApplication } from '../support/application.ts'
import { openWindow, sendMessage, startBrowser } from '../support/browser.ts'

/** How long many rounds of the agent may take, on a machine where other tests run beside it. */
const MANY_ROUNDS_MS = 180_000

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
    await mkdir(join(folder, format))
    const choice = { providerId: format, modelId: 'scripted', workingFolder: join(folder, format) }
    await app.invoke('DbService.createSession', { ...session, ...choice })
  }
})
afterAll(() =>
  Promise.all([browser.close(), model.close(), app.close(), rm(folder, { recursive: true, force: true })]),
)

/** One provider for each format. None needs a key, since without a keyring keys are gone with the first host. */
function settingsFor(address: string) {
  const providers = FORMATS.map((type) => ({
    id: type,
    name: type,
    type,
    apiKey: '',
    requiresApiKey: false,
    baseUrl: type === 'anthropic' ? address : `${address}/v1`,
    enabled: true,
    models: [{ id: 'scripted', name: 'scripted', enabled: true, contextLength: 200_000 }],
    createdAt: 0,
  }))
  const state = { providers, activeProviderId: FORMATS[0], activeModelId: 'scripted' }
  return {
    'config.json': JSON.stringify({ 'Zenthari-providers': { state, version: 0 } }),
    'settings.json': JSON.stringify({ 'mendril-settings': { state: { language: 'en' }, version: 0 } }),
  }
}

/** Opens a conversation. The list waits a moment for a second click, and until then the composer is that of the last one. */
async function open(page: Page, name: string) {
  await page.getByRole('button', { name }).click()
  await page.locator('[aria-current=true]', { hasText: name }).waitFor()
}

function readStored(format: string): UnifiedMessage[] {
  const disk = new DatabaseSync(join(app.dataDir, 'data.db'), { readOnly: true, timeout: 5000 })
  const rows = disk
    .prepare('SELECT id, role, source, content FROM messages WHERE session_id = ? ORDER BY sort_order')
    .all(format)
  disk.close()
  return rows.map(({ content, ...row }) => ({ ...row, content: JSON.parse(String(content)) }) as never)
}

/** What the model may say about its work, with the words in its request from which it can know that. */
const OUTCOMES = {
  'there are no notes': /ENOENT.{0,200}notes\.txt/,
  'precious.txt was to stay': /Permission denied by user/,
  'old.txt is gone': /Stopped by the user while it ran.{0,200}removed 'old\.txt'/,
  'nobody knows about older.txt': /Interrupted, and nobody knows/,
}
function tellOutcomes(request: ReceivedRequest | undefined): string {
  const text = JSON.stringify(request?.body)
  const known = Object.entries(OUTCOMES).filter(([said, seen]) => text.includes(said) || seen.test(text))
  return `I know: ${known.map(([said]) => said).join(', ')}.`
}

test('a hundred rounds over three restarts leave a record of what really happened, and the next answer knows it', {
  timeout: 10 * 60_000,
}, async () => {
  const run = (command: string): Step => ({ tool: 'Bash', input: { command } })
  const write = (from: number, to: number): Step[][] =>
    Array.from({ length: to - from + 1 }, (_, index) => [
      { text: `Round ${from + index}. ` },
      { tool: 'Write', input: { file_path: `${from + index}.txt`, content: `${from + index}` } },
    ])
  let page: Page
  let answers: Step[][] = []
  model.setScript((request) =>
    readConversation(request).tools.length ? (answers.shift() ?? []) : [{ text: tellOutcomes(request) }],
  )
  const goOn = async (format: WireFormat, text: string, steps: Step[][]) => {
    await open(page, `Work by ${format}`)
    answers = steps
    await sendMessage(page, text)
  }
  const answer = (name: string, file: string) =>
    page
      .getByRole('alertdialog')
      .filter({ hasText: `rm -v ${file}` })
      .getByRole('button', { name })
      .click({ timeout: MANY_ROUNDS_MS })
  const stop = () => page.getByRole('button', { name: 'Stop (Esc)' }).click()
  const reopen = async (next: Promise<Application>) => {
    await page.close()
    app = await next
    page = await openWindow(browser, app.address)
  }
  const killed = async () => {
    app.process.kill('SIGKILL')
    await once(app.process, 'exit')
    return startApplication({ home: app.home })
  }

  page = await openWindow(browser, app.address)
  for (const format of FORMATS) {
    for (const name of ['precious.txt', 'old.txt', 'older.txt'])
      await writeFile(join(folder, format, name), '')
    const read: Step[] = [{ tool: 'Read', input: { file_path: 'notes.txt' } }]
    const remove = (file: string): Step[] => [{ text: `${file}. ` }, run(`rm -v ${file}; sleep 60`)]
    const steps = [read, remove('precious.txt'), remove('old.txt')]
    await goOn(format, 'Write a hundred files', [...write(1, 25), ...steps])
    await answer('Deny', 'precious.txt')
    await answer('Allow', 'old.txt')
    await page.getByText("removed 'old.txt'").waitFor()
    await stop()
  }
  await reopen(app.restart())
  for (const format of FORMATS) {
    const tooLong: Step[] = [{ status: 400, body: { error: { message: 'prompt is too long' } } }]
    await goOn(format, 'Go on', [
      ...write(26, 40),
      tooLong,
      ...write(41, 50),
      [run('rm -v older.txt; sleep 60')],
    ])
    await answer('Allow', 'older.txt')
    await page.getByText("removed 'older.txt'").waitFor()
  }
  await reopen(killed())
  for (const format of FORMATS) {
    await goOn(format, 'Go on', [...write(51, 75), [{ text: 'I look around.' }, { wait: 'forever' }]])
    await page.getByText('I look around.').waitFor({ timeout: MANY_ROUNDS_MS })
    const { hungUp } = model.requests.at(-1) ?? {}
    await stop()
    await hungUp
  }
  await reopen(killed())

  for (const format of FORMATS) {
    await goOn(format, 'Go on', [...write(76, 100), [{ text: 'All written.' }]])
    await page.getByText('All written.').waitFor({ timeout: MANY_ROUNDS_MS })
    await goOn(format, 'What became of my files?', [[{ text: () => tellOutcomes(model.requests.at(-1)) }]])
    await page
      .getByText(`I know: ${Object.keys(OUTCOMES).join(', ')}.`)
      .last()
      .waitFor()

    expect(await readdir(join(folder, format))).toHaveLength(101)
    const stored = readStored(format)
    expect(stored.filter(({ source }) => source === 'summary')).toHaveLength(1)
    const calls = stored.flatMap(blocksOf).filter((block) => block.type === 'tool_use')
    expect(calls.flatMap(({ name, input }) => (name === 'Write' ? input.content : []))).toEqual(
      Array.from({ length: 100 }, (_, at) => `${at + 1}`),
    )
    expect(pairToolCalls(stored).map(({ call }) => call)).toEqual(calls)
    const failures = page.locator('.call-error')
    await expect
      .poll(() => failures.allInnerTexts())
      .toEqual([
        expect.stringContaining('ENOENT'),
        'Permission denied by user',
        'Stopped',
        'Interrupted: it may have run in part',
      ])
    await page.getByText("removed 'old.txt'", { exact: true }).waitFor()
  }
  await page.close()
})

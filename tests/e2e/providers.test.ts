import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from '../peers/model-server/model-server.ts'
import { type Application, startApplication } from '../support/application.ts'
import { composerOf, openWindow, startBrowser } from '../support/browser.ts'

let browser: Browser
let model: ModelServer
let app: Application
let page: Page
beforeAll(async () => {
  const settings = { 'mendril-settings': { state: { language: 'en' }, version: 0 } }
  ;[browser, model, app] = await Promise.all([
    startBrowser(),
    startModelServer(),
    startApplication({ files: { 'settings.json': JSON.stringify(settings) } }),
  ])
  page = await openWindow(browser, app.address)
})
afterAll(() => Promise.all([browser.close(), model.close(), app.close()]))
beforeEach(async () => {
  await page.getByRole('button', { name: 'Settings' }).last().click()
  await page.getByRole('button', { name: 'AI Providers' }).click()
})

const show = async (provider: string) => {
  await page.getByRole('button', { name: provider, exact: true }).click()
  await page.getByRole('heading', { name: provider, exact: true }).waitFor()
}
const check = () => page.getByRole('button', { name: 'Check', exact: true })
const refuse = (status: number, message = '') => [{ status, body: { error: { message } } }]

test('a question that comes before any provider waits where it was written', async () => {
  await page.getByRole('button', { name: 'Conversations', exact: true }).click()
  await composerOf(page).fill('Why is the sky blue?')
  await composerOf(page).press('Enter')
  await page.getByRole('button', { name: 'Configure Providers' }).click()
  await page.getByRole('heading', { name: 'AI Providers' }).waitFor()
  await page.keyboard.press('Control+n')
  await page.getByText('No conversations yet').waitFor()
  expect(await composerOf(page).inputValue()).toBe('Why is the sky blue?')
})

test('a key is checked where it is typed, and the first that works answers the conversations', async () => {
  await show('Anthropic')
  await page.getByLabel('API Key').fill('sk-ant-wrong')
  await page.getByLabel('API Address').fill(`${model.address}/v1`)
  model.setScript(refuse(401, 'invalid x-api-key'))
  await check().click()
  await page.getByText('Anthropic refused this API key: copy it again from your account there.').waitFor()

  await page.getByLabel('API Key').fill(' sk-ant-right-0123456789 ')
  model.setScript([])
  await check().click()
  await page.getByText('Your conversations now use Claude Opus 4.6.').waitFor()
  expect(model.requests.at(-1)).toMatchObject({
    path: '/v1/messages',
    headers: { 'x-api-key': 'sk-ant-right-0123456789' },
    body: { model: 'claude-opus-4-6', messages: [{ role: 'user' }] },
  })
  expect(await page.getByLabel('API Key').getAttribute('type')).toBe('password')
  expect(app.log()).not.toContain('sk-ant-')
  const files = (await readdir(app.home, { recursive: true, withFileTypes: true })).filter((entry) =>
    entry.isFile(),
  )
  // A file that is just being written may have been renamed since the folder was read.
  const read = ({ parentPath, name }: (typeof files)[number]) =>
    readFile(join(parentPath, name)).catch((error) => {
      if (error.code !== 'ENOENT') throw error
      return ''
    })
  const texts = await Promise.all(files.map(read))
  expect(texts.filter((text) => text.includes('sk-ant-'))).toEqual([])
})

test('whoever checks a second provider is told that it is still off', async () => {
  await show('DeepSeek')
  await page.getByLabel('API Key').fill('second-key')
  await page.getByLabel('API Address').fill(`${model.address}/v1`)
  model.setScript([])
  await check().click()
  await page.getByText('Switch DeepSeek on to use its models in your conversations.').waitFor()
  await page.getByLabel('API Key').fill('')
})

test('a check that ends while another provider is shown is told for its own', async () => {
  await show('OpenAI')
  await page.getByLabel('API Key').fill('slow-key')
  await page.getByLabel('API Address').fill(`${model.address}/v1`)
  const seen = Promise.withResolvers<void>()
  model.setScript([{ until: seen.promise }, ...refuse(401)])
  await check().click()
  await page.getByRole('button', { name: 'Checking...' }).waitFor()
  await show('DeepSeek')
  expect(await page.getByLabel('API Key').inputValue()).toBe('')
  expect(await page.getByRole('button', { name: 'Checking...' }).count()).toBe(0)
  await show('OpenAI')
  await page.getByRole('button', { name: 'Checking...' }).waitFor()
  await show('DeepSeek')
  seen.resolve()
  await page.getByText('OpenAI refused this API key').waitFor()
})

test.each<[string, () => Promise<void> | void, string]>([
  ['a wrong path', () => model.setScript(refuse(404)), 'Google Gemini does not know the model'],
  [
    'an empty balance',
    () => model.setScript(refuse(429, 'insufficient_quota')),
    'your balance at Google Gemini',
  ],
  [
    'an address where nothing answers',
    () => page.getByLabel('API Address').fill('http://127.0.0.1:9/v1'),
    'Google Gemini cannot be reached: check your network connection and the API Address.',
  ],
  [
    'no network',
    async () => {
      await page.getByLabel('API Address').fill('http://127.0.0.1:9/v1')
      // Only the browser's `onLine` is changed: without a real network, the page would lose the host as well.
      await page.evaluate(() => Object.defineProperty(navigator, 'onLine', { value: false }))
    },
    'This computer is not connected to a network: connect it, then try again.',
  ],
])('%s is explained in one sentence', async (_name, spoil, sentence) => {
  await show('Google Gemini')
  await page.getByLabel('API Key').fill('key')
  await page.getByLabel('API Address').fill(`${model.address}/v1`)
  await spoil()
  await check().click()
  await page.getByText(sentence).waitFor()
})

test('what a provider lacks is said where it is missing, and one that is off is replaced', async () => {
  await show('Azure OpenAI')
  await page.getByText('Azure OpenAI has no address yet').waitFor()
  await show('Google Gemini')
  await page.getByLabel('API Key').fill('key')
  await page.getByRole('switch', { name: 'Enabled', exact: true }).click()
  await show('Anthropic')
  await page.getByRole('switch', { name: 'Enabled', exact: true }).click()
  await page.getByRole('button', { name: 'Conversations', exact: true }).click()
  await page.getByText(/is off or gone: Gemini .* answers in its place/).waitFor()

  await page.getByRole('button', { name: 'Settings' }).last().click()
  await page.getByRole('button', { name: 'AI Providers' }).click()
  await page.getByRole('heading', { name: 'Google Gemini', exact: true }).waitFor()
  await page.getByLabel('API Key').fill('')
  await page.getByRole('button', { name: 'Conversations', exact: true }).click()
  await page.getByRole('button', { name: 'No API key configured for Google Gemini' }).click()
  await page.getByLabel('API Address').fill('gemini')
  await page.getByLabel('API Key').fill('key')
  await page.getByRole('button', { name: 'Conversations', exact: true }).click()
  await page.getByRole('button', { name: 'Google Gemini has no complete address yet' }).waitFor()
})

test('by keyboard alone a provider is added, given a model and removed again', async () => {
  const focused = page.locator(':focus')
  await page.getByRole('button', { name: 'Add Custom Provider' }).focus()
  await page.keyboard.press('Enter')
  await page.keyboard.type('  My relay ')
  await page.keyboard.press('Escape')
  await expect.poll(() => focused.getAttribute('aria-label')).toBe('Add Custom Provider')
  await page.keyboard.press('Enter')
  // The dialog still holds the name that was typed before.
  await page.keyboard.press('Enter')
  await page.getByText('Added provider: My relay').waitFor()
  await expect.poll(() => focused.getAttribute('aria-label')).toBe('Add Custom Provider')

  await page.getByRole('heading', { name: 'My relay' }).waitFor()

  // The list is one stop of the Tab key, and the arrows walk in it.
  await page.keyboard.press('Tab')
  await page.keyboard.press('ArrowUp')
  await page.getByRole('heading', { name: 'My relay' }).waitFor({ state: 'detached' })
  await page.keyboard.press('End')
  await page.getByRole('heading', { name: 'My relay' }).waitFor()
  await page.keyboard.press('Tab')
  await expect.poll(() => focused.getAttribute('aria-label')).toBe('Delete')

  await page.getByRole('button', { name: 'Add Model' }).focus()
  await page.keyboard.press('Enter')
  await page.keyboard.type('relay-1')
  await page.keyboard.press('Enter')
  await page.getByText('1 model, 1 enabled').waitFor()
  await expect.poll(() => focused.getAttribute('aria-label')).toBe('Add Model')

  await page.getByRole('button', { name: 'Delete' }).first().focus()
  await page.keyboard.press('Enter')
  await page.getByRole('alertdialog', { name: 'Delete provider "My relay"?' }).waitFor()
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByText('Select a provider to configure').waitFor()
  await page.locator('.ui-row button:focus').waitFor()
})

test('a model takes a price finer than a cent and any temperature', async () => {
  await show('Google Gemini')
  await page.getByRole('button', { name: 'Add Model' }).click()
  // A wrong number in a cancelled form must not keep the next model from being added.
  await page.getByLabel('Context Length').fill('0')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Add Model' }).click()
  await page.getByLabel('Model ID').fill('fine')
  await page.getByLabel('Input price').fill('0.028')
  await page.getByRole('button', { name: 'Save' }).click()
  const row = page.getByRole('listitem').filter({ hasText: '$0.028 → $?' })
  const openThinking = (name: string) => row.getByRole('button', { name }).click()
  await openThinking('Configure Think support')
  await page.getByRole('switch', { name: 'Enable Think support' }).click()
  await page.getByLabel('Force Temperature').fill('2.5')
  await page.getByRole('button', { name: 'Save' }).click()
  await openThinking('Edit Think config')
  expect(await page.getByLabel('Force Temperature').inputValue()).toBe('2.5')
  await page.keyboard.press('Escape')
  await row.getByRole('button', { name: 'Edit Think config' }).and(page.locator(':focus')).waitFor()
})

test('a model that was switched off is no longer the one that is checked', async () => {
  await show('Google Gemini')
  const chosen = page.getByRole('combobox', { name: 'Connection Check' })
  const [first, second] = await page.getByRole('listitem').getByRole('switch').all()
  const next = await second?.getAttribute('aria-label')
  await first?.click()
  await expect.poll(() => chosen.innerText()).toBe(next)
})

test('what every request carries takes effect as soon as it is chosen, and a number when it is whole', async () => {
  const stored = async () => {
    const settings = JSON.parse(await readFile(join(app.dataDir, 'settings.json'), 'utf8'))
    const { maxTokens, temperature } = settings['mendril-settings'].state
    return { maxTokens, temperature }
  }
  await page.getByRole('button', { name: 'Model Configuration' }).click()
  const limit = page.getByLabel('Max Tokens')
  const type = async (text: string) => {
    await limit.press('Control+a')
    await page.keyboard.press('Delete')
    await page.keyboard.type(text)
  }
  // Providers that are on from the start, but were never set up, are not offered.
  await page.getByLabel('Main model').click()
  await page.getByRole('option').first().waitFor()
  expect(await page.getByRole('option', { name: 'Kimi' }).count()).toBe(0)
  await page.keyboard.press('Escape')
  await type('4096')
  // A number is not stored while it is being typed.
  expect(await stored()).toMatchObject({ maxTokens: undefined })
  await page.keyboard.press('Tab')
  await expect.poll(stored).toMatchObject({ maxTokens: 4096 })
  await type('-5')
  await page.keyboard.press('Enter')
  expect(await limit.inputValue()).toBe('4096')
  // No service could answer with 0 tokens, so the default comes back.
  await type('0')
  await page.keyboard.press('Enter')
  expect(await limit.inputValue()).toBe('32000')
  await page.getByRole('button', { name: '125K' }).click()
  await page.getByLabel('Temperature').focus()
  for (let step = 0; step < 4; step++) await page.keyboard.press('ArrowLeft')
  await page.getByRole('button', { name: 'Balanced', pressed: true }).waitFor()
  await expect.poll(stored).toEqual({ maxTokens: 128_000, temperature: 0.3 })
})

test('what translates is chosen beside the other models, and conversations keep theirs', async () => {
  // Only models that can answer are offered.
  await show('Anthropic')
  await page.getByRole('switch', { name: 'Enabled', exact: true }).setChecked(true)
  await page.getByRole('button', { name: 'Model Configuration' }).click()
  const main = await page.getByRole('combobox', { name: 'Main Model' }).innerText()
  const choice = page.getByRole('combobox', { name: 'Translation Model' })
  await choice.click()
  const before = await choice.innerText()
  await page.getByRole('option').last().click()
  const name = await choice.innerText()
  expect(name).not.toBe(before)
  expect(await page.getByRole('combobox', { name: 'Main Model' }).innerText()).toBe(main)
  await page.getByRole('button', { name: 'Translate', exact: true }).first().click()
  await page.getByRole('main').getByRole('button', { name }).waitFor()
})

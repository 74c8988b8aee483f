/** The translation page in a real window, which alone can tell where a dropped file lies. */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from '../peers/model-server/model-server.ts'
import { configFor } from '../support/agent-window.ts'
import { type Display, startDisplay } from '../support/display.ts'
import { startInWindow, type WindowedApplication } from '../support/window.ts'
import { cell, heading, item, table, writeWordFile } from '../support/word-file.ts'

const NAMES = { provider: 'Scripted', model: 'scripted', another: 'another' }

let display: Display
let home: string
let model: ModelServer
let app: WindowedApplication
let page: Page

beforeAll(async () => {
  ;[display, model] = await Promise.all([startDisplay(), startModelServer()])
  home = await mkdtemp(join(tmpdir(), 'zenthari-translate-'))
  await mkdir(join(home, '.Zenthari'))
  const settings = { 'mendril-settings': { state: { language: 'en' }, version: 0 } }
  const files = { ...configFor(`${model.address}/v1`, NAMES), 'settings.json': JSON.stringify(settings) }
  for (const [name, text] of Object.entries(files)) await writeFile(join(home, '.Zenthari', name), text)
  app = await startInWindow(home, { DISPLAY: display.name })
  page = await app.page()
  await button('Translate').click()
})
afterAll(async () => {
  app.process.kill('SIGKILL')
  await Promise.all([display.close(), model.close()])
  await rm(home, { recursive: true, force: true, maxRetries: 5 })
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const run = () => page.getByRole('main').getByRole('button', { name: 'Translate', exact: true })
const source = () => page.getByRole('textbox', { name: 'Source text' })
const translation = () => page.getByRole('region', { name: 'Translation' })

async function drop(...files: string[]) {
  const mouse = await page.context().newCDPSession(page)
  const data = { items: [], files, dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await mouse.send('Input.dispatchDragEvent', { type, x: 300, y: 300, data })
}

test('a translation is watched, goes on behind another page, and can be copied', async () => {
  const rest = Promise.withResolvers<void>()
  model.setScript([{ text: 'Hello,\n\n' }, { until: rest.promise }, { text: 'world' }])
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await source().fill('Hallo,\n\nWelt')
  await source().press('Control+Enter')
  await translation().getByText('Hello,').waitFor()
  await button('Settings').first().click()
  await translation().waitFor({ state: 'detached' })
  rest.resolve()
  await button('Translate').click()
  await translation().getByText('Translated by scripted').waitFor()
  expect(await source().inputValue()).toBe('Hallo,\n\nWelt')
  await translation().getByRole('button', { name: 'Copy' }).click()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('Hello,\n\nworld')
})

test('a dropped Word document takes the place of the text, which can be brought back', async () => {
  const path = join(home, 'terms.docx')
  await writeWordFile(path, [
    heading(1, 'Lieferung'),
    item('bullets', 0, 'pünktlich'),
    table([cell('Art'), cell('Pfand')], [cell('Palette'), cell('14 €')]),
  ])
  await drop(path)
  const markdown = '# Lieferung\n\n- pünktlich\n\n| Art | Pfand |\n| --- | --- |\n| Palette | 14 € |'
  await expect.poll(() => source().inputValue()).toBe(markdown)
  await button('Undo').click()
  await expect.poll(() => source().inputValue()).toBe('Hallo,\n\nWelt')

  const offer = join(home, 'offer.pdf')
  await writeFile(offer, '%PDF-1.7 …')
  await drop(offer)
  await page.getByText('offer.pdf cannot be read').waitFor()
  expect(await source().inputValue()).toBe('Hallo,\n\nWelt')
})

test('a translation that is cleared away stops, and comes back with its text', async () => {
  model.setScript([{ text: 'Half' }, { wait: 'forever' }])
  await run().click()
  await translation().getByText('Half').waitFor()
  await button('Clear').click()
  await translation().getByText('Translation will appear here').waitFor()
  await model.requests.at(-1)?.hungUp
  await page.getByText('The text was cleared').waitFor()
  await button('Undo').first().click()
  await translation().getByText('Stopped before the end').waitFor()
  expect(await translation().innerText()).toContain('Half')
  expect(await source().inputValue()).toBe('Hallo,\n\nWelt')

  model.setScript([
    [{ tool: 'Edit', input: { old_string: 'Half', new_string: 'Half, and the rest' } }],
    [{ text: 'Shall I polish it?' }],
    [{ text: 'Nothing is missing.' }],
  ])
  await button('Go on').click()
  await translation().getByText('Half, and the rest').waitFor()
  await translation().getByText('The agent says: Nothing is missing.').waitFor()
})

test('a whole translation that a stopped one has replaced comes back', async () => {
  model.setScript([{ text: 'All of it' }])
  await source().fill('Alles')
  await run().click()
  await translation().getByText('Translated by').waitFor()
  model.setScript([{ text: 'Half' }, { wait: 'forever' }])
  await run().click()
  await translation().getByText('Half').waitFor()
  await button('Stop').click()
  await button('Undo').first().click()
  await translation().getByText('All of it').waitFor()
  await translation().getByText('Translated by').waitFor()
  await page.reload()
  await button('Translate').click()
  await translation().getByText('All of it').waitFor()
  expect(await source().inputValue()).toBe('Alles')

  model.setScript([{ wait: 'forever' }])
  await run().click()
  await translation().getByText('All of it').waitFor({ state: 'detached' })
  await page.reload()
  await button('Translate').click()
  await translation().getByText('All of it').waitFor()
})

test('the agent can be followed, and its model is chosen for translations alone', async () => {
  await page.getByText('Agent', { exact: true }).click()
  await button('Model for translations: scripted').click()
  await page.getByRole('option', { name: 'another', exact: true }).click()
  await button('Model for translations: another').click()
  await page.getByRole('option', { name: 'Use default translation model' }).click()
  model.setScript([
    [{ tool: 'Write', input: { content: 'Hello wrld' } }],
    [{ tool: 'Edit', input: { old_string: 'wrld', new_string: 'world' } }],
    [{ text: 'TRANSLATION_DONE' }],
  ])
  await run().click()
  await translation().getByText('Hello world').waitFor()
  const steps = page.getByRole('complementary')
  await steps.getByText('Done', { exact: true }).waitFor()
  expect((await steps.innerText()).replace(/\s+/g, ' ')).toMatch(
    /Round 1 .*Write 10 chars Round 2 .*Edit "wrld"$/,
  )
})

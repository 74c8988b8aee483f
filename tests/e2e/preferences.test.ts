import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from '../support/application.ts'
import { openWindow, startBrowser } from '../support/browser.ts'

let browser: Browser
let app: Application
let page: Page
beforeAll(async () => {
  ;[browser, app] = await Promise.all([startBrowser(), startApplication()])
  page = await openWindow(browser, app.address)
  await page.getByRole('textbox').first().waitFor()
  await page.keyboard.press('Control+,')
})
afterAll(() => Promise.all([browser.close(), app.close()]))

const openPanel = (name: string) =>
  page.getByRole('navigation', { name: 'Settings' }).getByRole('button', { name }).click()

test('who reads no Chinese finds the language first; a dangerous switch asks before it turns, and is reset too', async () => {
  await page.getByRole('combobox', { name: 'Language' }).click()
  await page.getByRole('option', { name: 'English' }).click()
  await page.getByRole('heading', { name: 'General Settings' }).waitFor()

  const approve = page.getByRole('switch', { name: 'Auto-approve tool calls' })
  await approve.click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  expect(await approve.isChecked()).toBe(false)
  await approve.click()
  await page.getByRole('alertdialog').getByRole('button').last().click()
  await expect.poll(() => approve.isChecked()).toBe(true)

  const help = page.getByRole('banner').getByRole('button', { name: 'Help Center' })
  expect(await help.count()).toBe(0)
  await page.getByRole('textbox', { name: 'Help Center' }).fill('mailto:help@example.test')
  await help.click()
  // No program can open the address here, so that the window shows it.
  await page.getByText('mailto:help@example.test').waitFor()
  await page.getByRole('button', { name: 'Copy', exact: true }).waitFor()

  const prompt = page.getByRole('textbox', { name: 'System Prompt' })
  await prompt.fill('Be brief.')
  await page.getByRole('button', { name: 'Reset to Default' }).click()
  await page.getByRole('alertdialog').getByRole('button').last().click()
  await expect.poll(() => prompt.inputValue()).toBe('')
  expect(await approve.isChecked()).toBe(false)
  await page.getByRole('heading', { name: 'General Settings' }).waitFor()
})

test('the global memory is begun from a template, and what an agent wrote meanwhile is not lost', async () => {
  const file = join(app.dataDir, 'MEMORY.md')
  await openPanel('Global Memory')
  const editor = page.getByRole('textbox', { name: 'MEMORY.md content' })
  const save = page.getByRole('button', { name: 'Save' })
  await expect.poll(() => editor.inputValue()).toContain('## Stable Preferences')
  await save.click()
  await page.getByText('Saved at').waitFor()
  expect(await readFile(file, 'utf8')).toBe(await editor.inputValue())

  await writeFile(file, 'by an agent')
  await editor.fill('by the user')
  await save.click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  expect(await readFile(file, 'utf8')).toBe('by an agent')
  await openPanel('Web Search')
  await openPanel('Global Memory')
  expect(await editor.inputValue()).toBe('by the user')
  await save.click()
  await page.getByRole('alertdialog').getByRole('button').last().click()
  await expect.poll(() => readFile(file, 'utf8')).toBe('by the user')

  await writeFile(file, '\ufeffone\r\ntwo\r\n')
  await page.getByRole('button', { name: 'Reload' }).click()
  await expect.poll(() => editor.inputValue()).toBe('one\ntwo\n')
  await editor.fill('one\ntwo\nthree\n')
  await page.getByRole('button', { name: 'Reload' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  await editor.press('Control+s')
  await expect.poll(() => readFile(file, 'utf8')).toBe('\ufeffone\r\ntwo\r\nthree\r\n')
  await save.and(page.locator(':disabled')).waitFor()

  await editor.fill('not saved yet')
  await page.reload()
  await page.getByRole('dialog').getByText('MEMORY.md').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
  await expect.poll(() => readFile(file, 'utf8')).toBe('\ufeffnot saved yet')
  await page.keyboard.press('Control+,')
})

test('web search asks for the key that its provider needs, and keeps what was set', async () => {
  await openPanel('Web Search')
  await page.getByRole('switch', { name: 'Enable Web Search' }).click()
  await page.getByRole('button', { name: 'Test Search' }).click()
  await page.getByText('API key is required for this provider.').waitFor()
  await page.getByRole('spinbutton', { name: 'Max Results' }).fill('200')
  await page.getByRole('combobox', { name: 'Search Provider' }).click()
  await page.getByRole('option', { name: 'Exa MCP' }).click()
  await page.getByRole('button', { name: 'Test Search' }).click()
  await page.getByText('Found 0 results').waitFor()
  const readSettings = async () => JSON.parse(await readFile(join(app.dataDir, 'settings.json'), 'utf8'))
  const kept = { webSearchEnabled: true, webSearchProvider: 'exa-mcp', webSearchMaxResults: 20 }
  await expect.poll(readSettings).toMatchObject({ 'mendril-settings': { state: kept } })
})

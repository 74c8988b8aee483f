/*
 * Drives the file dialogs in a browser page with real keys and clicks, against real files in the
 * sample's home folder. The files are made once and shared by the tests, so what one test creates
 * is there for those after it. Each test opens a dialog by its button, acts in it and, where it
 * ends with an answer, reads that from the page's output.
 */
import { mkdir, readdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect } from 'vitest'
import { openSamplePage, type SamplePage, test } from '#tests/support/sample-page.ts'
import { SOON } from '#tests/support/soon.ts'

let sample: SamplePage
let page: Page
let dialog: Locator
const at = (...names: string[]) => join(sample.home, ...names)

beforeAll(async () => {
  sample = await openSamplePage()
  page = sample.page
  dialog = page.getByRole('dialog')
  await mkdir(at('projects/portal'), { recursive: true })
  await mkdir(at('many'))
  // A link to a folder, to see that it is listed and opened like a folder.
  await symlink(at('projects'), at('work'))
  await Promise.all(['diagram.png', 'notes.txt', '.hidden.png'].map((name) => writeFile(at(name), name)))
  const names = Array.from({ length: 10_000 }, (_, index) => `file-${index + 1}.txt`)
  await Promise.all(names.map((name) => writeFile(at('many', name), '')))
})
// The sample is missing if opening it failed, and there is nothing to close then.
afterAll(() => sample?.close())
beforeEach(() => sample.show('Files'))

const open = async (kind: string) => {
  await page.getByRole('button', { name: kind, exact: true }).click()
  // The rows arrive after the folder has been read; keys pressed earlier would find an empty list.
  await dialog.getByRole('option').first().waitFor()
}
const answer = () => page.getByRole('tabpanel').locator('output').innerText()
/**
 * Reads the drawn rows alone, which is the whole folder only while it is short.
 */
const listed = () => dialog.getByRole('option').allInnerTexts()

/** Types letters into an input method and confirms them with Enter, which puts `sign` in their place. */
async function typeWithInputMethod(letters: string, sign: string) {
  // Goes through the browser's debugging protocol, as the page's keyboard has no call that leaves
  // a composition open.
  const keyboard = await page.context().newCDPSession(page)
  const enter = { key: 'Enter', windowsVirtualKeyCode: 229 }
  await keyboard.send('Input.imeSetComposition', { text: letters, selectionStart: 0, selectionEnd: 0 })
  // This Enter comes while the letters are still being composed. A field that took it for its own
  // would submit before the sign is there.
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...enter })
  await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...enter })
  await keyboard.send('Input.insertText', { text: sign })
}

test('a folder is found by typing, also behind a link, and can be made on the way', async () => {
  await open('Folder')
  // No files are listed when a folder is asked for.
  expect(await listed()).toEqual(['many', 'projects', 'work'])
  // The letter selects "work" and Enter opens it, which leads through the link into "projects".
  await page.keyboard.type('w')
  await page.keyboard.press('Enter')
  await dialog.getByRole('option', { name: 'portal' }).waitFor()

  await dialog.getByRole('button', { name: 'New folder' }).click()
  await page.keyboard.type('portal')
  await page.keyboard.press('Enter')
  await page.getByText('There is already something called “portal” here.').waitFor()
  // The refused name is still in the field and has to be selected to be replaced.
  await page.keyboard.press('ControlOrMeta+A')
  await typeWithInputMethod('xin', '新')
  await page.keyboard.type(' shop')
  await page.keyboard.press('Enter')
  await dialog.getByRole('option', { name: '新 shop', selected: true }).waitFor()
  await dialog.getByRole('button', { name: 'Choose' }).click()
  await expect.poll(answer, SOON).toBe(at('work/新 shop'))
  // The folder was made by way of the link, so it must turn up in the folder that the link points
  // to.
  expect(await readdir(at('projects'))).toEqual(['portal', '新 shop'])
})

test('a typed path leads to a file, and a wrong one says so in its place', async () => {
  await open('File')
  // Folders come first. The text file does not fit the chosen type, and the hidden picture is left
  // out although its ending fits.
  expect(await listed()).toEqual(['many', 'projects', 'work', 'diagram.png'])
  await page.keyboard.type('~/nowhere/at all')
  await page.keyboard.press('Enter')
  await dialog.getByText('There is nothing at this path.').waitFor()
  // Typed straight after the failure, without a click: the keys must still lead into a path.
  await page.keyboard.type('~/diagram.png')
  await page.keyboard.press('Enter')
  await dialog.getByRole('option', { name: 'diagram.png', selected: true }).waitFor()
  await page.keyboard.press('Enter')
  await expect.poll(answer, SOON).toBe(at('diagram.png'))
})

test('what is typed or pasted into the path takes its place', async () => {
  await open('Folder')
  await dialog.getByRole('button', { name: 'Type a path' }).click()
  // Nothing is selected by hand here; the field selects its path on opening, so the inserted text
  // replaces it.
  await page.keyboard.insertText(at('projects'))
  await page.keyboard.press('Enter')
  await dialog.getByRole('option', { name: 'portal' }).waitFor()
  await dialog.getByRole('button', { name: 'Computer' }).click()
  await dialog.getByRole('option', { name: 'etc' }).waitFor()
})

test('saving under a taken name asks first, and declining keeps the dialog', async () => {
  await open('Save')
  // The proposed name is already taken by a file from the setup, so Enter alone raises the
  // question.
  await page.keyboard.press('Enter')
  const question = page.getByRole('alertdialog', { name: 'Replace “diagram.png”?' })
  await question.waitFor()
  // Must close the question alone, as the next step fills in the name in the same dialog.
  await page.keyboard.press('Escape')
  await question.waitFor({ state: 'detached' })
  await dialog.getByLabel('Name').fill('second')
  await page.keyboard.press('Enter')
  // The name was typed without an ending and gets the one of the chosen type.
  await expect.poll(answer, SOON).toBe(at('second.png'))
})

test('Escape declines', async () => {
  await open('Folder')
  await page.keyboard.press('Escape')
  await expect.poll(answer, SOON).toBe('Declined')
})

test('a folder of 10,000 files draws only those in sight', async () => {
  await open('File')
  await dialog.getByRole('combobox', { name: 'File type' }).click()
  // The folder holds text files, which the type chosen at first would hide.
  await page.getByRole('option', { name: 'All files' }).click()
  await dialog.getByRole('option', { name: 'many' }).dblclick()
  await dialog.getByRole('option', { name: 'file-1.txt', exact: true }).waitFor()
  await page.keyboard.press('End')
  // Last only because digits are compared as numbers; letter by letter, "file-9999.txt" would come
  // after it.
  await dialog.getByRole('option', { name: 'file-10000.txt', selected: true }).waitFor()
  expect(await dialog.getByRole('option').count()).toBeLessThan(60)
})

import { existsSync, readdirSync } from 'node:fs'
import { mkdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { composerOf } from '../support/browser.ts'

let work: AgentWindow
beforeAll(async () => {
  work = await openAgentWindow({}, (folder) => [
    // The path of a working folder may be stored with or without a separator at its end.
    { id: 'here', title: 'Here', mode: 'tavrin', workingFolder: `${folder}/` },
    { id: 'ssh', title: 'Elsewhere', mode: 'tavrin', workingFolder: folder, sshConnectionId: 'server' },
  ])
  await work.page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await conversation('Here').click()
  await work.page.getByRole('tab', { name: 'Files' }).click()
})
afterAll(() => work.close())

beforeEach(async () => {
  for (const name of readdirSync(work.folder)) await rm(inFolder(name), { recursive: true })
})

const inFolder = (name: string) => join(work.folder, name)
const conversation = (name: string) =>
  work.page.getByRole('navigation').getByRole('button', { name, exact: true })
const row = (name: string) => work.page.getByRole('treeitem', { name, exact: true })
const focused = () => work.page.evaluate(() => document.activeElement?.getAttribute('aria-label'))
const press = async (...keys: string[]) => {
  for (const key of keys) await work.page.keyboard.press(key)
}

async function show(files: Record<string, string>) {
  for (const [name, content] of Object.entries(files)) {
    await mkdir(join(inFolder(name), '..'), { recursive: true })
    await writeFile(inFolder(name), content)
  }
  await work.page.getByRole('button', { name: 'Refresh' }).click()
  await work.page.getByRole('button', { name: 'Refresh', disabled: false }).waitFor()
}

test('a name that is taken, leads elsewhere or was not changed moves nothing', async () => {
  await show({ 'a.txt': 'a', 'b.txt': 'b', 'line\nbreak.txt': 'c', 'sub/d.txt': 'd' })
  const before = readdirSync(work.folder)
  await row('a.txt').focus()
  for (const [name, problem] of [
    ['b.txt', /already something called/],
    ['sub', /already something called/],
    ['..', /already something called/],
    ['sub/a.txt', /cannot contain/],
  ] as const) {
    await press('F2')
    const field = work.page.getByRole('textbox', { name: 'Rename' })
    await field.fill(name)
    await press('Enter')
    await work.page.getByRole('alert').getByText(problem).waitFor()
    expect(await field.inputValue()).toBe(name)
    await press('Escape')
    await expect.poll(focused).toBe('a.txt')
  }
  await row('line\nbreak.txt').focus()
  await press('F2', 'Enter')
  await expect.poll(focused).toBe('line\nbreak.txt')
  expect(readdirSync(work.folder)).toEqual(before)

  await row('a.txt').focus()
  await press('F2')
  await work.page.keyboard.type('A')
  await press('Enter')
  await expect.poll(focused).toBe('A.txt')
  expect(await readFile(inFolder('A.txt'), 'utf8')).toBe('a')
})

test('only the button that agrees deletes, and the keyboard goes on from the next row', async () => {
  await show({ 'a.txt': 'a', 'real/b.txt': 'b', 'z.txt': 'z' })
  await symlink('real', inFolder('link'))
  await show({})
  await row('link').click()
  await row('b.txt').waitFor()
  const question = work.page.getByRole('alertdialog', { name: 'Delete folder "link"?' })
  for (const decline of [() => press('Escape'), () => question.getByText('Cancel').click()]) {
    await row('link').focus()
    await press('Delete')
    await question.waitFor()
    await decline()
    await question.waitFor({ state: 'detached' })
    expect(existsSync(inFolder('link'))).toBe(true)
    await expect.poll(focused).toBe('link')
  }
  await row('link').click({ button: 'right' })
  await work.page.getByRole('menuitem', { name: 'Delete' }).click()
  await question.getByText('Delete', { exact: true }).click()
  await row('link').waitFor({ state: 'detached' })
  await question.waitFor({ state: 'detached' })
  await expect.poll(focused).toBe('real')
  expect(readdirSync(work.folder)).toEqual(['a.txt', 'real', 'z.txt'])
  expect(readdirSync(inFolder('real'))).toEqual(['b.txt'])
})

test('new entries are made in a folder, and paths go to the message and the clipboard', async () => {
  await show({ 'sub/deep/a.txt': 'a' })
  const create = async (entry: string, folder: string) => {
    await row(folder).click({ button: 'right' })
    await work.page.getByRole('menuitem', { name: entry }).click()
    await work.page.getByRole('textbox', { name: entry }).and(work.page.locator(':focus')).waitFor()
  }
  await create('New Folder', 'sub')
  await press('Enter')
  await expect.poll(focused).toBe('new-folder')
  await create('New File', 'deep')
  await work.page.keyboard.type('  a.txt ')
  await press('Enter')
  await work.page.getByRole('alert').getByText('already something called').waitFor()
  expect(await readFile(inFolder('sub/deep/a.txt'), 'utf8')).toBe('a')
  await work.page.keyboard.type('b')
  await press('Enter')
  await expect.poll(() => readdirSync(inFolder('sub/deep')).length).toBe(2)

  await row('a.txt').getByRole('button', { name: 'Copy path' }).click()
  await expect.poll(() => composerOf(work.page).inputValue()).toBe('sub/deep/a.txt')
  expect(await work.page.evaluate(() => navigator.clipboard.readText())).toBe(inFolder('sub/deep/a.txt'))
})

test('a folder that cannot be read says so, to the keyboard too', async () => {
  // The folder's name is no valid text, so no path leads to it.
  const folder = Buffer.concat([Buffer.from(`${work.folder}/`), Buffer.from([0xc4, 0xe3])])
  await mkdir(folder)
  await show({ 'z.txt': 'z' })
  await row('\ufffd\ufffd').focus()
  await press('Enter')
  await row('There is nothing at this path.').waitFor()
  await press('ArrowDown')
  await expect.poll(focused).toBe('There is nothing at this path.')
  await press('ArrowDown')
  await expect.poll(focused).toBe('z.txt')
  await rm(folder, { recursive: true })
})

test('a file that is opened leaves the tree as it is, and what an agent writes shows in it', async () => {
  await show({ 'sub/a.txt': 'a', 'z.txt': 'z' })
  await row('sub').click()
  await row('a.txt').click()
  await work.page.getByRole('heading', { name: 'a.txt' }).waitFor()
  work.model.setScript([
    [{ tool: 'Write', input: { file_path: 'sub/new/b.txt', content: '' } }],
    [{ tool: 'Write', input: { file_path: 'sub/new/c.txt', content: '' } }],
    [{ text: 'Written' }],
  ])
  await work.send('Write')
  await row('new').click()
  await row('c.txt').waitFor()
  await rm(inFolder('sub/new'), { recursive: true })
  await row('new').waitFor({ state: 'detached' })
  expect(await row('a.txt').isVisible()).toBe(true)
  await work.page.getByRole('button', { name: 'Close', exact: true }).click()
})

test('a file that is open follows its new name, with what was typed in it', async () => {
  await show({ 'old/a.txt': 'a' })
  await row('old').click()
  await row('a.txt').click()
  const editor = work.page.locator('.cm-content')
  await editor.press('Control+End')
  await work.page.keyboard.type(' and more')
  for (const [name, next] of [
    ['a.txt', 'b.md'],
    ['old', 'new'],
  ] as const) {
    await row(name).focus()
    await press('F2')
    await work.page.getByRole('textbox', { name: 'Rename' }).fill(next)
    await press('Enter')
    await row(next).waitFor()
  }
  const panel = work.page.locator('.preview-content')
  await panel.getByText('a and more').waitFor()
  await panel.getByRole('button', { name: 'Save' }).click()
  await panel.getByRole('button', { name: 'Save' }).waitFor({ state: 'detached' })
  expect(readdirSync(work.folder, { recursive: true }).toSorted()).toEqual(['new', 'new/b.md'])
  expect(await readFile(inFolder('new/b.md'), 'utf8')).toBe('a and more')
  await panel.getByRole('button', { name: 'Close', exact: true }).click()
})

test('names that are no valid text are all shown, and none is said to be deleted', async () => {
  // File names as they come out of an archive that was packed under Chinese Windows.
  const files = [0xc4, 0xc5].map((letter) =>
    Buffer.concat([Buffer.from(`${work.folder}/`), Buffer.from([letter, 0xe3])]),
  )
  for (const file of files) await writeFile(file, '')
  await show({ 'z.txt': 'z' })
  expect(await row('\ufffd\ufffd').count()).toBe(2)
  await row('\ufffd\ufffd').first().focus()
  await press('Delete')
  await work.page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await work.page.getByText('could not be deleted').waitFor()
  expect(await row('\ufffd\ufffd').count()).toBe(2)
  for (const file of files) await rm(file)
})

test('fifty thousand files are there at once, and each can be reached by keyboard', async () => {
  await mkdir(inFolder('many'))
  const names = Array.from({ length: 50_000 }, (_, index) => `file-${String(index).padStart(5, '0')}.txt`)
  for (let start = 0; start < names.length; start += 1000) {
    await Promise.all(names.slice(start, start + 1000).map((name) => writeFile(inFolder(`many/${name}`), '')))
  }
  await show({ 'z.txt': 'z' })
  await row('many').focus()
  await press('ArrowRight')
  await row('file-00000.txt').waitFor()
  await press('End', 'ArrowUp')
  await expect.poll(focused).toBe('file-49999.txt')
  const { top, bottom } = await row('file-49999.txt').evaluate((element) => element.getBoundingClientRect())
  expect(top > 0 && bottom < 800).toBe(true)
  expect(await work.page.getByRole('treeitem').count()).toBeLessThan(100)
  await press('ArrowLeft')
  await expect.poll(focused).toBe('many')
})

test('a conversation on another machine never shows the files of this one', async () => {
  await show({ 'a.txt': 'a' })
  await conversation('Elsewhere').click()
  await work.page.getByRole('tabpanel').getByRole('img', { name: 'On a server' }).waitFor()
  await work.page.getByRole('button', { name: 'Refresh', disabled: false }).waitFor()
  expect(await work.page.getByRole('treeitem').count()).toBe(0)
  await conversation('Here').click()
  await row('a.txt').click()
  await work.page.getByRole('heading', { name: 'a.txt' }).waitFor()
})

/** A file beside the conversation, while the user, the agent and other programs work on it. */
import { mkdir, readFile, unlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { blackPicture } from '../support/black-picture.ts'
import { composerOf } from '../support/browser.ts'
import { openPreview } from '../support/open-preview.ts'
import { SOON } from '../support/soon.ts'

let work: AgentWindow
beforeAll(async () => {
  work = await openAgentWindow()
})
afterAll(() => work.close())

const inFolder = (name: string) => join(work.folder, name)
const editor = () => work.page.locator('.cm-content')
const panel = () => work.page.locator('.preview-content')
const button = (name: string) => panel().getByRole('button', { name, exact: true })
const composer = () => composerOf(work.page)
const dialog = () => work.page.getByRole('dialog')

const open = (name: string) => openPreview(work, name, 'code')

test('it follows the disk, but never over what the user types', async () => {
  const path = inFolder('notes.md')
  await writeFile(path, 'one\r\ntwo\r\n')
  await open('notes.md')
  await editor().getByText('two').waitFor()
  await writeFile(path, 'one\r\n2\r\n')
  await editor().getByText('2').waitFor()

  await editor().press('Control+Home')
  await work.page.keyboard.type('mine ')
  await button('Save').click()
  await button('Save').waitFor({ state: 'detached' })
  expect(await readFile(path, 'utf8')).toBe('mine one\r\n2\r\n')

  // These letters are typed while the disk still tells of the save.
  await editor().press('Control+Home')
  await work.page.keyboard.type('and ')
  await writeFile(path, 'theirs')
  await work.page.getByText('has changed on disk').waitFor()
  expect(await editor().innerText()).toContain('and mine one')
  await button('Save').click()
  await work.page.getByRole('button', { name: 'Replace' }).click()
  await button('Save').waitFor({ state: 'detached' })
  expect(await readFile(path, 'utf8')).toBe('and mine one\r\n2\r\n')
})

test('a long file keeps every letter, though it is read and saved in pieces', async () => {
  const path = inFolder('long.txt')
  const text = `\ufeff${'漢字 🖼 and letters\r\n'.repeat(60_000)}`
  await writeFile(path, text)
  await open('long.txt')
  const saveWith = async (key: string, letter: string) => {
    await editor().press(key)
    await work.page.keyboard.type(letter)
    await button('Save').click()
    await button('Save').waitFor({ state: 'detached' })
    return readFile(path, 'utf8')
  }
  expect((await saveWith('Control+End', 'x')) === `${text}x`).toBe(true)
  const { bottom } = await editor()
    .locator('.cm-line', { hasText: /^x$/ })
    .evaluate((line) => line.getBoundingClientRect())
  expect(bottom).toBeLessThanOrEqual(800)
  const both = `\ufeffy${text.slice(1)}x`
  expect((await saveWith('Control+Home', 'y')) === both).toBe(true)
  await unlink(path)
  expect((await saveWith('Control+End', 'z')) === `${both}z`).toBe(true)
})

test('a pasted byte-order mark does not shift what the disk brings', async () => {
  const path = inFolder('marked.txt')
  await writeFile(path, 'one')
  await open('marked.txt')
  await editor().press('Control+Home')
  await work.page.keyboard.insertText('\ufeff')
  await button('Save').click()
  await button('Save').waitFor({ state: 'detached' })
  await writeFile(path, '\ufeffone two')
  await editor().getByText('one two').waitFor()
})

test('unsaved text outlives all that takes its place', async () => {
  const path = inFolder('draft.txt')
  await writeFile(path, 'draft')
  await writeFile(inFolder('other.txt'), 'other')
  await open('draft.txt')
  await editor().press('Control+End')
  await work.page.keyboard.type(' of mine')

  const keepDraft = async () => {
    await dialog().getByText('draft.txt').waitFor()
    // A space that was meant for the file must not answer the dialog.
    await work.page.keyboard.press('Space')
    await work.page.keyboard.press('Escape')
    await dialog().waitFor({ state: 'detached' })
    await editor().getByText('draft of mine').waitFor()
  }
  await open('other.txt')
  await keepDraft()

  await button('Close').click()
  await keepDraft()

  const rail = work.page.locator('.window-rail')
  await rail.getByRole('button', { name: 'Settings' }).click()
  await editor().waitFor({ state: 'detached' })
  await rail.getByRole('button', { name: 'Conversations' }).click()
  await editor().getByText('draft of mine').waitFor()

  // Opening another conversation closes the file beside the last one.
  await composer().press('Control+D')
  await keepDraft()

  await work.page.reload()
  await keepDraft()

  await button('Close').click()
  await dialog().getByRole('button', { name: 'Discard' }).click()
  await editor().waitFor({ state: 'detached' })
  expect(await readFile(path, 'utf8')).toBe('draft')
})

test('a text keeps its encoding, and is not saved with a letter that this lacks', async () => {
  const title = Buffer.from('b1eacce2', 'hex')
  const { page } = work
  const saved = () => readFile(inFolder('gbk.txt'))
  await writeFile(inFolder('gbk.txt'), title)
  await open('gbk.txt')
  await editor().getByText('标题').click()
  await page.keyboard.press('End')
  await page.keyboard.type('x')
  await button('Save').click()
  await button('Save').waitFor({ state: 'detached' })
  expect(await saved()).toEqual(Buffer.concat([title, Buffer.from('x')]))

  await page.keyboard.insertText('é😀')
  await button('Save').click()
  await page.getByText('has no “😀”').waitFor()
  expect(await saved()).toHaveLength(5)
  await editor().press('Backspace')
  await button('Save').click()
  await button('Save').waitFor({ state: 'detached' })
  expect((await saved()).toString('hex')).toBe('b1eacce278a8a6')
})

test('a file that cannot be read or saved as text is left alone', async () => {
  // UTF-16 that breaks off in the middle of a letter.
  await writeFile(inFolder('broken.txt'), Buffer.from('fffe610062', 'hex'))
  await open('broken.txt')
  await work.page.getByText('not UTF-8').waitFor()
  await editor().click()
  await work.page.keyboard.type('x')
  expect(await button('Save').count()).toBe(0)

  await writeFile(inFolder('deck.pptx'), Buffer.from('504b0304ff0061', 'hex'))
  await open('deck.pptx')
  await work.page.getByText('It is no text').waitFor()
  expect(await button('Open in another program').count()).toBe(1)
  expect(await editor().count()).toBe(0)

  await open('missing.txt')
  await work.page.getByText('There is no file at this path.', { exact: true }).waitFor()
  expect(await editor().count()).toBe(0)
  // The file is shown as soon as it exists, and again after it was deleted.
  await writeFile(inFolder('missing.txt'), 'first')
  await editor().getByText('first').waitFor()
  await unlink(inFolder('missing.txt'))
  await work.page.getByText('may be outdated').waitFor()
  await writeFile(inFolder('missing.txt'), 'second')
  await editor().getByText('second').waitFor()
})

test('a text leads to its own headings and to the files beside it', async () => {
  const text = (name: string) => `- [${name}](#2-whats-new)\n\n${'word\n\n'.repeat(600)}\n## 2. What's new\n`
  await mkdir(inFolder('docs'))
  await writeFile(inFolder('docs/other text.md'), text('Up to date'))
  await writeFile(inFolder('guide.md'), `${text('News')}\n[next](docs/other%20text.md#end)`)
  await writeFile(
    inFolder('docs/app.ts'),
    Array.from({ length: 600 }, (_, line) => `line(${line + 1})`).join('\n'),
  )
  await writeFile(inFolder('list.md'), '[later](docs/other%20text.md#2-whats-new)')
  await openPreview(work, 'guide.md')
  const link = (name: string) => panel().locator('.prose').getByRole('button', { name })
  const heading = panel().getByRole('heading', { name: "2. What's new" })
  const isInSight = () => heading.evaluate((found) => found.getBoundingClientRect().top < innerHeight)
  expect(await isInSight()).toBe(false)
  await link('News').press('Enter')
  await expect.poll(isInSight, SOON).toBe(true)
  await link('next').click()
  await link('Up to date').click()
  await expect.poll(isInSight, SOON).toBe(true)
  await openPreview(work, 'list.md')
  await link('later').click()
  await link('Up to date').waitFor()
  await expect.poll(isInSight, SOON).toBe(true)
  for (const [address, line] of [
    ['docs/app.ts:300', 'line(300)'],
    ['docs/app.ts#L500', 'line(500)'],
  ] as const) {
    await writeFile(inFolder(`${line}.md`), `[there](${address})`)
    await openPreview(work, `${line}.md`)
    await link('there').click()
    await panel().locator('.cm-activeLine').getByText(line, { exact: true }).waitFor()
  }
})

test('a picture opens whole, and can be looked at closely', async () => {
  const picture = blackPicture(3000)
  await writeFile(inFolder('large.png'), picture.subarray(0, 20))
  await openPreview(work, 'large.png')
  await panel().getByText('Failed to read image file').waitFor()
  // The rest of the picture follows, as from a program that needed a moment to write it.
  await writeFile(inFolder('large.png'), picture)
  const view = panel().locator('.picture-view')
  const sizes = () =>
    view.evaluate((room) => [room.scrollWidth <= room.clientWidth, room.scrollHeight <= room.clientHeight])
  await panel().getByRole('img', { name: 'large.png' }).waitFor()
  // The view measures its room before the picture fits into it.
  await expect.poll(sizes, SOON).toEqual([true, true])
  await button('Zoom in').click()
  await panel().getByText('25%').waitFor()
  expect(await sizes()).toEqual([false, false])
  await button('Reset').click()
  await expect.poll(sizes, SOON).toEqual([true, true])
})

test('a page of a PDF that cannot be read says so, and the one before does not stay in its place', async () => {
  const pages = `%PDF-1.7
1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R 5 0 R] /Count 3 >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 200 100] >> endobj
4 0 obj (no page) endobj
5 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 200 100] >> endobj
trailer << /Root 1 0 R >>`
  await writeFile(inFolder('pages.pdf'), pages.slice(0, 20))
  await openPreview(work, 'pages.pdf')
  await panel().getByText('This file cannot be shown').waitFor()
  await writeFile(inFolder('pages.pdf'), pages)
  await panel().locator('.pdf-page canvas').waitFor()
  const width = async () => (await panel().locator('.pdf-page canvas').boundingBox())?.width
  await expect.poll(width, SOON).toBeGreaterThan(100)
  await button('Next page').click()
  await panel().getByText('This page cannot be shown').waitFor()
  expect(await panel().locator('.pdf-page canvas').isVisible()).toBe(false)
  await button('Previous page').click()
  await panel().locator('.pdf-page canvas').waitFor()
})

test('the keyboard follows into a file, out of its text, and back to the conversation', async () => {
  const { page } = work
  await writeFile(inFolder('keys.ts'), 'one')
  // In a window this narrow, the tree has to make room for the file.
  await page.setViewportSize({ width: 1100, height: 800 })
  await page.reload()
  await page.getByRole('tab', { name: 'Files' }).press('Enter')
  await composer().focus()
  await page.getByRole('treeitem', { name: 'keys.ts' }).press('Enter')
  await editor().waitFor()
  const panelHasFocus = () => page.evaluate(() => document.activeElement?.matches('.window-panel'))
  await expect.poll(panelHasFocus).toBe(true)
  await editor().press('Escape')
  await editor().press('Shift+Tab')
  const close = panel().getByRole('button', { name: 'Close' })
  await close.and(page.locator(':focus')).waitFor()
  await close.press('Enter')
  await composer().and(page.locator(':focus')).waitFor()
  await page.setViewportSize({ width: 1280, height: 800 })
})

test('a drawing that met a broken connection is drawn at the next look', async () => {
  const { page } = work
  const draw = (width: number) =>
    writeFile(inFolder('a.svg'), `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="20"/>`)
  await draw(20)
  let isBroken = false
  await page.routeWebSocket(/./, (socket) => {
    const host = socket.connectToServer()
    socket.onMessage((message) => {
      if (isBroken || !String(message).includes('/drawing.html')) return host.send(message)
      isBroken = true
      socket.close()
      host.close()
    })
  })
  await page.reload()
  await page.getByRole('tab', { name: 'Files' }).press('Enter')
  await page.getByRole('treeitem', { name: 'a.svg' }).press('Enter')
  // Does not wait for the error message, which disappears once the connection is back, and that may be at once.
  await expect.poll(() => isBroken).toBe(true)
  await draw(30)
  await panel().getByRole('img', { name: 'a.svg' }).waitFor()
})

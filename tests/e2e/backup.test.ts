import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from '../support/application.ts'
import { openWindow, startBrowser } from '../support/browser.ts'

const ENGLISH = {
  files: {
    'settings.json': JSON.stringify({ 'mendril-settings': { state: { language: 'en' }, version: 0 } }),
  },
}

let browser: Browser
let apps: [Application, Application]
let pages: [Page, Page]
beforeAll(async () => {
  ;[browser, ...apps] = await Promise.all([
    startBrowser(),
    startApplication(ENGLISH),
    startApplication(ENGLISH),
  ])
  const [from] = apps
  for (const [index, title] of ['Boat', '船'].entries()) {
    const times = { createdAt: index, updatedAt: index }
    const session = { id: `s${index}`, title, mode: 'tavrin', icon: 'ship', pinned: index === 1, ...times }
    await from.invoke('DbService.createSession', session)
    const content = JSON.stringify([{ type: 'text', text: `${title}\n"1"` }])
    for (const [sortOrder, source] of [undefined, 'bot', 'job', 'chat_summary'].entries()) {
      const message = { id: `m${index}${sortOrder}`, sessionId: `s${index}`, role: 'user', source, content }
      const state = sortOrder ? undefined : 'replaced'
      await from.invoke('DbService.addMessage', { ...message, state, createdAt: 5, sortOrder })
    }
  }
  const [first, second] = await Promise.all(apps.map((app) => openWindow(browser, app.address)))
  if (first && second) pages = [first, second]
  // Playwright needs a moment after the first listener until it catches the file dialog, which opens on the screen before.
  for (const page of pages) page.on('filechooser', () => undefined)
  await Promise.all([
    pages[0].getByText('Boat').waitFor(),
    pages[1].getByText('No conversations yet').waitFor(),
  ])
})
afterAll(() => Promise.all([browser.close(), ...apps.map((app) => app.close())]))

/** Reads all conversations and messages from the disk, since only the window may ask the host. */
function readAll({ dataDir }: Application) {
  const db = new DatabaseSync(join(dataDir, 'data.db'), { readOnly: true, timeout: 5000 })
  const read = (table: string) => db.prepare(`SELECT * FROM ${table} ORDER BY id`).all()
  const records = { sessions: read('sessions'), messages: read('messages') }
  db.close()
  return records
}

async function importFile(page: Page, path: string, notice: string) {
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.keyboard.press('Control+Shift+O'),
  ])
  await chooser.setFiles(path)
  await page.getByText(notice).first().waitFor()
}

test('a backup brings the same conversations into another application, once', async () => {
  const [from, to] = pages
  const [download] = await Promise.all([
    from.waitForEvent('download'),
    from.keyboard.press('Control+Shift+S'),
  ])
  expect(download.suggestedFilename()).toBe(`Zenthari-backup-${new Date().toISOString().slice(0, 10)}.json`)
  const file = await download.path()
  const text = await readFile(file, 'utf8')
  expect(text).toBe(JSON.stringify(JSON.parse(text), null, 2))

  await importFile(to, file, 'Imported 2 conversations')
  await expect.poll(() => readAll(apps[1])).toEqual(readAll(apps[0]))
  await importFile(to, file, 'No new conversations to import')
})

test('what is no backup changes nothing, and what is half of one harms nobody', async () => {
  const [app] = apps
  const before = readAll(app)
  const file = join(app.home, 'import.json')
  await writeFile(file, '[{"id": "cut", "messages": [')
  await importFile(pages[0], file, 'Import failed: ')
  for (const text of ['[{"id": "x"}, null, 7]', '{"foo": 1}']) {
    await writeFile(file, text)
    await importFile(pages[0], file, 'Import failed: This file is no backup of Zenthari')
  }
  expect(readAll(app)).toEqual(before)

  // The id `m00` is that of a message in another conversation.
  const messages = [
    null,
    { id: 'm00', role: 'user', content: 'mine' },
    { role: 'thief', content: '' },
    {
      role: 'assistant',
      content: [{ type: 'tool_use', id: 'call', name: 'Edit' }],
      usage: { inputTokens: 1, outputTokens: 1, requestTimings: 7 },
    },
    { role: 'assistant', content: [{ type: 'tool_use', id: 'read', name: 'Read', input: {} }] },
    { role: 'user', content: [{ type: 'tool_result', toolUseId: 'read', content: [null] }] },
  ]
  await writeFile(
    file,
    JSON.stringify({ id: '__proto__', mode: 'none', title: 3, createdAt: 'now', messages }),
  )
  await importFile(pages[0], file, 'Imported 1 conversation')
  await pages[0].getByRole('main').getByText('"name":"Edit"').waitFor()
  await expect
    .poll(() => readAll(app))
    .toEqual({
      sessions: [
        expect.objectContaining({ id: 'imported __proto__', title: 'New Conversation', mode: 'chat' }),
        ...before.sessions,
      ],
      messages: expect.arrayContaining([
        ...before.messages,
        expect.objectContaining({ session_id: 'imported __proto__', content: '"mine"' }),
      ]),
    })
})

test('what the disk refuses is told, and the next import brings it', async () => {
  const [app, page] = [apps[1], pages[1]]
  const file = join(app.home, 'disk.json')
  const talk = (id: string) => ({ id, messages: [{ id: `${id}1`, role: 'user', content: id }] })
  await writeFile(file, JSON.stringify([talk('fits'), talk('full')]))
  const db = new DatabaseSync(join(app.dataDir, 'data.db'), { timeout: 5000 })
  db.exec(`CREATE TRIGGER refuse BEFORE INSERT ON messages WHEN new.id = 'full1'
    BEGIN SELECT RAISE(ABORT, 'no space left'); END`)
  await importFile(page, file, 'Import failed: no space left')
  const ids = () => readAll(app).sessions.map(({ id }) => id)
  expect(ids()).toContain('fits')
  expect(ids()).not.toContain('full')
  db.exec('DROP TRIGGER refuse')
  db.close()
  await importFile(page, file, 'Imported 1 conversation')
  expect(readAll(app).messages).toContainEqual(expect.objectContaining({ session_id: 'full' }))
})

test("agents get a folder from somebody else's file only when the user lets them", async () => {
  const file = join(apps[0].home, 'stranger.json')
  const write = (id: string) =>
    writeFile(file, JSON.stringify({ id, title: id, mode: 'tavrin', workingFolder: '/', messages: [] }))
  const importAnd = async (answer: string) => {
    const [chooser] = await Promise.all([
      pages[1].waitForEvent('filechooser'),
      pages[1].keyboard.press('Control+Shift+O'),
    ])
    await chooser.setFiles(file)
    await pages[1].getByRole('alertdialog').getByText(/^\/$/m).waitFor()
    await pages[1].getByRole('button', { name: answer }).click()
    await pages[1].getByRole('alertdialog').waitFor({ state: 'detached' })
  }
  const folders = () =>
    Object.fromEntries(
      readAll(apps[1])
        .sessions.filter(({ id }) => id === 'one' || id === 'two')
        .map(({ id, working_folder }) => [id, working_folder]),
    )
  await write('one')
  await importAnd('Import Without Folders')
  await expect.poll(folders).toEqual({ one: null })
  await write('two')
  await importAnd('Keep Folders')
  await expect.poll(folders).toEqual({ one: null, two: '/' })
})

test('a backup right after the start holds more than the list shows by then', async () => {
  const [app] = apps
  const file = join(app.home, 'many.json')
  const talks = Array.from({ length: 120 }, (_, index) => ({ id: `many${index}`, messages: [] }))
  await writeFile(file, JSON.stringify(talks))
  await importFile(pages[0], file, 'Imported 120 conversations')
  await pages[0].addInitScript(() => {
    // Keeps the page too busy to ask for the conversations that its list does not show yet.
    window.requestIdleCallback = () => 0
  })
  await pages[0].reload()
  await pages[0].getByText('New Conversation').first().waitFor()
  const [download] = await Promise.all([
    pages[0].waitForEvent('download'),
    pages[0].keyboard.press('Control+Shift+S'),
  ])
  const backup: { id: string }[] = JSON.parse(await readFile(await download.path(), 'utf8'))
  const stored = readAll(app).sessions.map(({ id }) => id)
  expect(backup.map(({ id }) => id).toSorted()).toEqual(stored.toSorted())
})

test('however many conversations there are, each gets its file', async () => {
  const [page] = pages
  const names = Array.from({ length: 30 }, (_, index) => `Talk ${index}`)
  const file = join(apps[0].home, 'talks.json')
  const messages = [{ role: 'user', content: 'Hello' }]
  await writeFile(file, JSON.stringify(names.map((title) => ({ id: title, title, mode: 'chat', messages }))))
  await importFile(page, file, 'Imported 30 conversations')
  const files: string[] = []
  page.on('download', (download) => files.push(download.suggestedFilename()))
  await page.getByRole('button', { name: 'Export all conversations' }).click()
  await page.getByText('Exported conversations').waitFor()
  await expect.poll(() => files).toEqual(expect.arrayContaining(names.map((name) => `${name}.md`)))
})

test('hundreds of conversations are deleted without holding up the window', async () => {
  const [page] = pages
  const file = join(apps[0].home, 'year.json')
  const year = Array.from({ length: 500 }, (_, day) => ({
    id: `day ${day}`,
    title: `Day ${day}`,
    messages: [{ role: 'user', content: 'Hello' }],
  }))
  await writeFile(file, JSON.stringify(year))
  await importFile(page, file, 'Imported 500 conversations')
  await page.keyboard.press('Control+Shift+Delete')
  const question = page.getByRole('alertdialog')
  const begun = performance.now()
  await question.getByRole('button', { name: 'Delete' }).click()
  await page.getByText('No conversations yet').waitFor()
  // Deleting would take longer than this if each deletion wrote down anew what has become of all before it.
  expect(performance.now() - begun).toBeLessThan(8000)
})

import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from '../support/application.ts'
import { openWindow, startBrowser } from '../support/browser.ts'

let browser: Browser
let app: Application
let page: Page
beforeAll(async () => {
  const settings = { 'mendril-settings': { state: { language: 'en' }, version: 0 } }
  ;[browser, app] = await Promise.all([
    startBrowser(),
    startApplication({ files: { 'settings.json': JSON.stringify(settings) } }),
  ])
  const now = Date.now()
  for (const [index, title] of ['Anchor', 'Buoy', 'Compass', 'Deck'].entries()) {
    const times = { createdAt: now - index, updatedAt: now - index }
    await app.invoke('DbService.createSession', { id: title, title, mode: 'chat', ...times })
    const message = { id: `of ${title}`, sessionId: title, role: 'user', content: `"About the ${title}"` }
    if (title !== 'Deck')
      await app.invoke('DbService.addMessage', { ...message, createdAt: now, sortOrder: 0 })
  }
  for (let sortOrder = 1; sortOrder <= 200; sortOrder++) {
    const content = JSON.stringify(sortOrder === 20 ? 'The **lantern** is lit' : `Depth ${sortOrder}`)
    const message = { id: `depth ${sortOrder}`, sessionId: 'Buoy', role: 'assistant', content, sortOrder }
    await app.invoke('DbService.addMessage', { ...message, createdAt: now })
  }
  const ofCompass = { sessionId: 'Compass', createdAt: now, updatedAt: now }
  await app.invoke('DbService.createPlan', { ...ofCompass, id: 'north', title: 'Go north' })
  for (const [sortOrder, id] of ['pack', 'walk'].entries()) {
    const task = { ...ofCompass, id, planId: 'north', subject: id, description: '', sortOrder }
    await app.invoke('DbService.createTask', {
      ...task,
      blocks: id === 'pack' ? ['walk'] : [],
      blockedBy: [],
    })
  }
  page = await openWindow(browser, app.address)
  await row('Anchor').waitFor()
})
afterAll(() => Promise.all([browser.close(), app.close()]))

const list = () => page.getByRole('navigation', { name: 'Conversations' })
const row = (title: string) => list().getByRole('button', { name: title })
const titles = () => list().getByRole('listitem').locator('[title]').allTextContents()
const choose = async (title: string, entry: string) => {
  await row(title).click({ button: 'right' })
  await page.getByRole('menuitem', { name: entry, exact: true }).click()
}

function stored() {
  const db = new DatabaseSync(join(app.dataDir, 'data.db'), { readOnly: true, timeout: 5000 })
  const rows = db
    .prepare(
      'SELECT s.title, m.content FROM sessions s LEFT JOIN messages m ON m.session_id = s.id ORDER BY 1',
    )
    .all()
  const tasks = db
    .prepare(
      'SELECT p.title, t.subject, t.blocks FROM plans p JOIN tasks t ON t.plan_id = p.id ORDER BY t.sort_order',
    )
    .all()
  db.close()
  return [
    ...rows.map(({ title, content }) => `${title}: ${content}`),
    ...tasks.map(({ title, subject, blocks }) => `${title}: ${subject} ${blocks}`),
  ]
}

test('a double click renames without opening, and Escape takes it back', async () => {
  await row('Buoy').dblclick()
  await page.keyboard.type('Lost')
  await page.keyboard.press('Escape')
  await row('Buoy').and(page.locator(':focus')).waitFor()
  await row('Buoy').dblclick()
  await page.keyboard.type('Lighthouse')
  await page.keyboard.press('Enter')
  await row('Lighthouse').and(page.locator(':focus')).waitFor()
  expect(await row('Anchor').getAttribute('aria-current')).toBe('true')
  expect(await titles()).toEqual(['Anchor', 'Lighthouse', 'Compass', 'Deck'])
})

test('by keyboard: found, pinned, opened', async () => {
  const field = page.getByRole('textbox', { name: 'Filter conversations...' })
  // The search finds messages in conversations that were never opened.
  await field.fill('ABOUT THE com')
  await expect.poll(titles).toEqual(['Compass'])
  await list().getByText('About the Compass').waitFor()
  await field.fill('about the bu')
  await expect.poll(titles).toEqual(['Lighthouse'])
  await field.fill('about nothing')
  await list().getByText('No matches').waitFor()
  await field.press('Escape')
  await expect.poll(titles).toHaveLength(4)

  await row('Anchor').focus()
  await page.keyboard.press('End')
  await row('Deck').and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Shift+F10')
  await page.getByRole('menuitem', { name: 'Pin to Top' }).press('Enter')
  await expect.poll(titles).toEqual(['Deck', 'Anchor', 'Lighthouse', 'Compass'])
  await row('Deck').press('Enter')
  await expect.poll(() => row('Deck').getAttribute('aria-current')).toBe('true')
})

test('a search shows what it finds from the beginning', async () => {
  await page.setViewportSize({ width: 1280, height: 240 })
  const rows = list().locator('.rows')
  const scrolled = () => rows.evaluate(({ scrollTop }) => scrollTop)
  await rows.evaluate((area) => {
    area.scrollTop = area.scrollHeight
  })
  expect(await scrolled()).toBeGreaterThan(0)
  const field = page.getByRole('textbox', { name: 'Filter conversations...' })
  // Every conversation is found by this word, which is its mode.
  await field.fill('chat')
  await expect.poll(scrolled).toBe(0)
  await field.press('Escape')
  await page.setViewportSize({ width: 1280, height: 800 })
})

test('a conversation opens at its end, and where the words stand by which it was found, however far that is', async () => {
  const isSeen = (text: string) =>
    page
      .getByRole('region', { name: 'messages' })
      .getByText(text, { exact: true })
      .evaluateAll(([found]) => {
        const top = found?.getBoundingClientRect().top ?? 0
        return top > 0 && top < innerHeight / 2
      })
  await row('Lighthouse').click()
  await page.getByText('Depth 200').waitFor()
  expect(await isSeen('lantern')).toBe(false)
  const field = page.getByRole('textbox', { name: 'Filter conversations...' })
  await field.fill('LANTERN')
  await list().getByText('lantern').waitFor()
  await row('Lighthouse').click()
  await expect.poll(() => isSeen('lantern')).toBe(true)
  await field.press('Escape')
  // After a visit to another conversation, the user can return to the place where they were reading, and from there to the
  // distant end.
  await row('Anchor').click()
  await row('Lighthouse').click()
  await page.getByText('Depth 200').waitFor()
  await page.getByRole('button', { name: 'Back to where you were' }).click()
  await expect.poll(() => isSeen('lantern')).toBe(true)
  expect(await page.getByText('Depth 200').count()).toBe(0)
  const later = page.getByRole('button', { name: 'Load later messages' })
  const messages = page.getByRole('region', { name: 'messages' })
  await messages.press('End')
  // Waits until the scrolling to the end is over, since pointing at a message would stop it.
  const isAtEnd = () =>
    messages.evaluate((area) => area.scrollHeight - area.scrollTop - area.clientHeight < 1)
  await expect.poll(isAtEnd).toBe(true)
  const findLast = () => page.getByText('Depth 39', { exact: true }).boundingBox()
  const last = await findLast()
  await later.click()
  await page.getByText('Depth 115').waitFor()
  expect(await findLast()).toEqual(last)
  await page.getByRole('button', { name: 'Scroll to bottom' }).click()
  await page.getByText('Depth 200').waitFor()
  // If the end is near, all messages up to it are loaded without a click.
  await field.fill('depth 150')
  await list().getByText('Depth 150').waitFor()
  await row('Lighthouse').click()
  await expect.poll(() => isSeen('Depth 150')).toBe(true)
  await page.getByText('Depth 200').waitFor()
  expect(await isSeen('Depth 150')).toBe(true)
  await field.press('Escape')

  await row('Anchor').click()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('lantern')
  await page.getByRole('option', { name: 'lantern' }).waitFor()
  await page.keyboard.press('Enter')
  await expect.poll(() => isSeen('lantern')).toBe(true)
  // Messages that are drawn above the found one later must not move it.
  await page.waitForTimeout(500)
  expect(await isSeen('lantern')).toBe(true)
  await row('Deck').click()
})

test('what was never opened comes back whole after its deletion', async () => {
  const before = stored()
  expect(before.slice(-2)).toEqual(['Go north: pack ["walk"]', 'Go north: walk []'])
  await choose('Compass', 'Delete')
  // The notice disappears after a few seconds, unless the pointer is on it.
  await page.getByRole('button', { name: 'Undo' }).hover()
  await row('Compass').waitFor({ state: 'detached' })
  // The focus stays in the list.
  await page.locator('li button:focus').waitFor()
  await expect.poll(stored).toHaveLength(before.length - 3)
  await page.getByRole('button', { name: 'Undo' }).click()
  await row('Compass').waitFor()
  await expect.poll(stored).toEqual(before)
})

test('messages that were cleared with one click come back, with the name and the plan', async () => {
  const before = stored()
  await choose('Compass', 'Clear Messages')
  await page.getByRole('button', { name: 'Undo' }).hover()
  await expect.poll(stored).toHaveLength(before.length - 2)
  await row('New Conversation').filter({ hasText: 'New' }).waitFor()
  await page.getByRole('button', { name: 'Undo' }).click()
  await row('Compass').waitFor()
  await expect.poll(stored).toEqual(before)
})

test('the command palette finds conversations and commands', async () => {
  const palette = page.getByRole('dialog', { name: 'Command Palette' })
  const first = () => palette.getByRole('option').first().textContent()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('lighth')
  await expect.poll(first).toContain('Lighthouse')
  await page.keyboard.press('Enter')
  await expect.poll(() => row('Lighthouse').getAttribute('aria-current')).toBe('true')

  await page.keyboard.press('Control+k')
  await page.keyboard.type('about the com')
  await expect.poll(first).toBe('CompassAbout the Compass1msg')

  await page.keyboard.press('Control+k')
  await palette.waitFor({ state: 'detached' })
  await page.keyboard.press('Control+k')
  await page.keyboard.type('delete cur')
  await expect.poll(first).toBe('Delete Current Conversation')
  await page.keyboard.press('Control+k')
  await palette.waitFor({ state: 'detached' })
  // A prompt that is chosen on another page leads to the composer, into which it writes.
  await page.keyboard.press('Control+,')
  await page.getByRole('button', { name: 'Back' }).waitFor()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('find bugs')
  await expect.poll(first).toBe('Find bugs')
  await page.keyboard.press('Enter')
  await expect.poll(() => page.locator('textarea').inputValue()).toMatch(/^Review the following code/)
})

test('a conversation that cannot be drawn does not stand in the way of the others', async () => {
  await row('Anchor').click()
  await page.getByText('About the Anchor').waitFor()
  // Breaks the function that formats times: every message shows its time, so none can be drawn.
  const mend = await page.evaluateHandle(() => {
    const sound = Object.getOwnPropertyDescriptor(Intl.DateTimeFormat.prototype, 'format') ?? {}
    const fail = () => {
      throw new Error('The clock is broken')
    }
    Object.defineProperty(Intl.DateTimeFormat.prototype, 'format', { ...sound, get: fail })
    return () => Object.defineProperty(Intl.DateTimeFormat.prototype, 'format', sound)
  })
  await row('Compass').click()
  await page.getByText('The clock is broken').first().waitFor()
  await mend.evaluate((run) => void run())
  await row('Anchor').click()
  await page.getByText('About the Anchor').waitFor()
})

test('the keyboard goes on in the list, too, when a deletion takes a while', async () => {
  await page.routeWebSocket(/^ws:/, (window) => {
    const host = window.connectToServer()
    host.onMessage((message) => void setTimeout(() => window.send(message), 400))
  })
  await page.reload()
  await choose('Deck', 'Delete')
  await row('Deck').waitFor({ state: 'detached' })
  await page.locator('li button:focus').waitFor()
})

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from '../support/application.ts'
import { blackPicture } from '../support/black-picture.ts'
import { openWindow, startBrowser } from '../support/browser.ts'

let browser: Browser
let app: Application
let page: Page
beforeAll(async () => {
  const settings = { 'mendril-settings': { state: { language: 'en', theme: 'dark' }, version: 0 } }
  ;[browser, app] = await Promise.all([
    startBrowser(),
    startApplication({ files: { 'settings.json': JSON.stringify(settings) } }),
  ])
  await app.invoke('DbService.createSession', {
    id: 'a',
    title: 'Anchor',
    mode: 'chat',
    createdAt: 1,
    updatedAt: 1,
  })
  const source = { type: 'base64', mediaType: 'image/png', data: blackPicture(200).toString('base64') }
  const said = [
    ['user', [{ type: 'image', source }]],
    ['assistant', '```mermaid\nflowchart LR\n  A[Start] --> B[End]\n```'],
  ] as const
  for (const [sortOrder, [role, content]] of said.entries()) {
    const message = { id: role, sessionId: 'a', role, content: JSON.stringify(content), sortOrder }
    await app.invoke('DbService.addMessage', { ...message, createdAt: 1 })
  }
  page = await openWindow(browser, app.address)
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.getByRole('button', { name: 'Anchor' }).click()
})
afterAll(() => Promise.all([browser.close(), app.close()]))

const copy = () => page.getByRole('button', { name: 'Copy as image' }).click()
const isCopied = () => page.getByText('Image copied to clipboard').last().waitFor()

test('a conversation is copied with its pictures, and its diagrams in the colours that they have', async () => {
  await page.locator('.diagram svg').waitFor()
  await page.locator('[data-transcript] img[srcset]').waitFor()
  await copy()
  await isCopied()
  const colours = await page.evaluate(async () => {
    const [item] = await navigator.clipboard.read()
    const copied = await createImageBitmap((await item?.getType('image/png')) ?? new Blob())
    const brush = new OffscreenCanvas(copied.width, copied.height).getContext('2d')
    brush?.drawImage(copied, 0, 0)
    const column = document.querySelector('[data-transcript]')?.getBoundingClientRect()
    /**
     * The colour in the upper left corner of an element, where no letters are. The copy has twice the pixels, and a margin
     * of 24 above.
     */
    const colourAt = (name: string) => {
      const place = document.querySelector(`[data-transcript] ${name}`)?.getBoundingClientRect()
      if (!place || !column) return
      const [x, y] = [place.x - column.x + 8, place.y - column.y + 24 + 8]
      return brush
        ?.getImageData(2 * x, 2 * y, 1, 1)
        .data.slice(0, 3)
        .join(', ')
    }
    const box = document.querySelector('.diagram .node rect') ?? document.body
    return {
      picture: colourAt('img[srcset]'),
      box: `rgb(${colourAt('.diagram .node rect')})`,
      boxOnScreen: getComputedStyle(box).fill,
    }
  })
  expect(colours).toEqual({ picture: '0, 0, 0', box: colours.boxOnScreen, boxOnScreen: colours.boxOnScreen })
})

test('a conversation is copied as a picture that can be read, or its user hears that it is too long', async () => {
  const stretch = (height: number) =>
    page.evaluate((height) => {
      const column = document.querySelector<HTMLElement>('[data-transcript]')
      if (column) column.style.height = `${height}px`
    }, height)
  await stretch(30_000)
  await copy()
  await isCopied()
  const copied = await page.evaluate(async () => {
    const [item] = await navigator.clipboard.read()
    const picture = await createImageBitmap((await item?.getType('image/png')) ?? new Blob())
    return { width: picture.width, column: document.querySelector('[data-transcript]')?.clientWidth }
  })
  expect(copied.width).toBe(2 * (copied.column ?? 0))
  await stretch(70_000)
  await copy()
  await page.getByText('too long for a picture').waitFor()
})

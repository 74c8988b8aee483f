/*
 * Drives the copy button and the "Open" menu of one documentation page in a real browser with
 * access to the clipboard. The copy is made three times under different conditions: with a failing
 * answer, with the server's own answer, and with the network route cut off. The order matters,
 * since the last copy relies on the text that the second one fetched.
 */
import { expect, test } from 'vitest'
import { startBrowser } from '../../tests/support/browser.ts'
import { startSite } from './support/site.ts'

test('a page is copied as Markdown, and its tick means that it was', async () => {
  await using stack = new AsyncDisposableStack()
  const site = await startSite()
  stack.defer(() => site.close())
  const browser = await startBrowser()
  stack.defer(() => browser.close())
  const context = await browser.newContext({ permissions: ['clipboard-read', 'clipboard-write'] })
  const page = await context.newPage()
  const outside: string[] = []
  // Collects requests to other hosts from the first load on; the link to Claude is only read, not
  // followed, so the list must stay empty.
  page.on('request', (request) => {
    if (!request.url().startsWith(site.address)) outside.push(request.url())
  })
  await page.goto(`${site.address}/docs/plugins/feishu`)
  const copy = page.getByRole('button', { name: 'Copy Markdown' })
  const clipboard = () => page.evaluate(() => navigator.clipboard.readText())

  // An error page is neither copied nor remembered.
  await page.route('**/*.mdx', (route) => route.fulfill({ status: 500, body: 'broken' }), { times: 1 })
  await copy.click()
  await page.getByText('Copy failed').waitFor()
  expect(await clipboard()).toBe('')

  // The failing route was good for one request, so this click reaches the server.
  await copy.click()
  await copy.locator('.lucide-check').waitFor()
  const text = await (await fetch(`${site.address}/docs/plugins/feishu.mdx`)).text()
  expect(await clipboard()).toBe(text)

  // The second copy needs no request.
  await page.route('**/*.mdx', (route) => route.abort())
  // The tick of the copy before must be gone first, or the wait after the next click would be met
  // by the old one.
  await copy.locator('.lucide-copy').waitFor()
  await copy.click()
  await copy.locator('.lucide-check').waitFor()

  await page.getByRole('button', { name: 'Open' }).click()
  const claude = page.getByRole('link', { name: 'Open in Claude' })
  const question = new URL((await claude.getAttribute('href')) ?? '').searchParams.get('q')
  expect(question).toBe(`Read ${site.address}/docs/plugins/feishu.mdx, I want to ask questions about it.`)
  expect(outside).toEqual([])
})

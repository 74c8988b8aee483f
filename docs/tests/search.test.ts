/*
 * Tests the search from two sides: the order of results through `/api/search`, and the dialog in a
 * browser. One site and one browser serve the whole file, while each dialog test opens a page of
 * its own. Routes and the offline state are set on that page or its context, so they don't reach
 * the other tests.
 */
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBrowser } from '../../tests/support/browser.ts'
import { type Site, startSite } from './support/site.ts'

let site: Site
let browser: Browser

beforeAll(async () => {
  ;[site, browser] = await Promise.all([startSite(), startBrowser()])
})
afterAll(async () => {
  await browser.close()
  await site.close()
})

/** Opens the page and waits for its scripts: a key that is pressed before them opens nothing. */
async function openPage(): Promise<Page> {
  // `browser.newPage` makes a new context for the page, and closing the browser at the end closes
  // both.
  const page = await browser.newPage()
  await page.goto(`${site.address}/docs`)
  await page.waitForLoadState('networkidle')
  return page
}

test('finds Chinese words in the middle of a sentence, best first', async () => {
  const found = async (query: string) => {
    const answer = await fetch(`${site.address}/api/search?${new URLSearchParams({ query })}`)
    const results: { url: string }[] = await answer.json()
    return results[0]?.url
  }
  const text = await (await fetch(`${site.address}/docs/plugins/feishu.mdx`)).text()
  // Takes six characters from within an unbroken run of nine or more, so the query starts at
  // neither the beginning of the run nor a space.
  const sentence = text.match(/\p{Script=Han}{9,}/u)?.[0] ?? ''
  // `toMatch` with a string accepts an address that contains it, such as one with a `#` place; the
  // `toBe` checks below want the page itself.
  expect(await found(sentence.slice(2, 8))).toMatch('/docs/plugins/feishu')
  expect(await found('飞书')).toBe('/docs/plugins/feishu')
  expect(await found('ollama pull')).toBe('/docs/providers/ollama')
  // What a page is about, in both languages of its title, comes before what others mention.
  expect(await found('scheduled')).toBe('/docs/features/cron-jobs')
  expect(await found('SSH')).toBe('/docs/features/chat-modes')
  expect(await found('命令')).toBe('/docs/core-concepts/tool-system')
  expect(await found('鹦鹉螺')).toBeUndefined()
})

test('shows the answer to what was written last, however late an earlier one comes', async () => {
  const page = await openPage()
  const held = Promise.withResolvers<void>()
  await page.route('**/api/search?*', async (route) => {
    const query = new URL(route.request().url()).searchParams.get('query') ?? ''
    if (query === 'first') await held.promise
    const results = [{ id: query, type: 'page', url: '/docs', content: `answer to ${query}` }]
    // The dialog may have given up the held request by now, and answering it then fails; that must
    // not fail the test.
    await route.fulfill({ json: results }).catch(() => undefined)
  })
  await page.keyboard.press('Control+k')
  const field = page.getByRole('combobox')
  // The wait is set up before the typing, since a request sent earlier would be missed.
  const asked = page.waitForRequest(/query=first/)
  await field.fill('first')
  // Makes sure that the first question is really under way; otherwise the second could replace it
  // before it was sent, and nothing would arrive late.
  await asked
  await field.fill('second')
  await page.getByText('answer to second').waitFor()
  held.resolve()
  // Gives the late answer time to reach the list. Without the pause the check could pass before it
  // had a chance to do harm.
  await page.waitForTimeout(200)
  expect(await page.getByRole('option').allTextContents()).toEqual(['answer to second'])
})

test('says when there is no network, and asks again', async () => {
  const page = await openPage()
  // Goes offline only after the page and its scripts have loaded.
  await page.context().setOffline(true)
  await page.keyboard.press('Control+k')
  await page.getByRole('combobox', { name: '搜索文档' }).fill('飞书')
  const retry = page.getByRole('alert').getByRole('button')
  await retry.waitFor()
  await page.context().setOffline(false)
  await retry.click()
  await page.getByRole('option').first().waitFor()
  // The excerpts must show no remains of markup: bold marks, links, rules or component tags.
  expect((await page.getByRole('option').allTextContents()).join('\n')).not.toMatch(/\*\*|\]\(|---|<\/?[A-Z]/)
  await page.keyboard.press('Enter')
  // The page was opened at `/docs`, so the pattern asks for something after `/docs/` to prove that
  // Enter led on.
  await page.waitForURL(/\/docs\/./)
})

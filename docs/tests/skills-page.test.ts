/*
 * Uses the skills page in a browser, against a catalogue of ten thousand made-up skills. The
 * catalogue is made first, because the site is started with its folder, and the three shared
 * resources are closed in the opposite order. Most steps depend on timing, so the tests hold back
 * requests, scripts or dialogs by means of routes and promises, and then let them go at a chosen
 * moment. The expected names follow from how `manySkills` spreads skills over owners.
 */
import { readFile } from 'node:fs/promises'
import type { Browser, BrowserContext, Page, Route } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBrowser } from '../../tests/support/browser.ts'
import { type Catalogue, makeCatalogue, manySkills } from './support/catalogue.ts'
import { type Site, startSite } from './support/site.ts'

let catalogue: Catalogue
let site: Site
let browser: Browser

beforeAll(async () => {
  catalogue = await makeCatalogue(manySkills())
  site = await startSite({ CATALOGUE_FOLDER: catalogue.folder })
  browser = await startBrowser()
})
afterAll(async () => {
  await browser.close()
  await site.close()
  await catalogue.remove()
})

/** Opens the page and waits for its scripts: before they are at work, a click leads to a page of its own. */
async function openSkills(context: Browser | BrowserContext = browser) {
  const page = await context.newPage()
  page.setDefaultTimeout(20_000)
  await page.goto(`${site.address}/skills`)
  // React puts properties that begin with `__react` on the elements it has taken over, so finding
  // one on the search form shows that its handlers are at work.
  await page.waitForFunction(() =>
    Object.keys(document.querySelector('search') ?? {}).some((key) => key.startsWith('__react')),
  )
  return page
}

const names = (page: Page) => page.locator('.skill-table tbody a[href^="/skills/"]').allInnerTexts()
/**
 * Returns the query with its `?`, which is enough to tell the requests for lists apart.
 */
const asked = (route: Route) => new URL(route.request().url()).search

test('without scripts the list is read, searched and paged as well', async () => {
  const page = await browser.newPage({ javaScriptEnabled: false })
  await page.goto(`${site.address}/skills`)
  expect(await names(page)).toHaveLength(100)
  await page.getByRole('link', { name: /^owner-1 / }).click()
  await page.getByRole('link', { name: 'Next' }).click()
  // `owner-1` begins at place 1582, as 1582² / 2,500,000 is just over 1, and that is `Skill-1583`.
  // The second page begins a hundred skills later.
  expect((await names(page))[0]).toBe('Skill-1683')
  await page.getByRole('searchbox').fill('skill-2000')
  await page.getByRole('searchbox').press('Enter')
  expect(await names(page)).toEqual(['Skill-2000'])
  await page.getByRole('link', { name: 'Skill-2000' }).click()
  await page
    .getByRole('region', { name: 'Skill-2000' })
    .getByText('npx skills add owner-1/agent-skills')
    .waitFor()
  await page.close()
})

test('the list shows what was asked for last, and says when it cannot', async () => {
  const page = await openSkills()
  const requests: string[] = []
  const late = Promise.withResolvers<void>()
  await page.route('**/api/skills?*', async (route) => {
    requests.push(asked(route))
    // The first answer comes after the second one.
    if (requests.length === 1) await late.promise
    // A request that the page has given up in the meantime can't be continued, and that is
    // expected here.
    await route.continue().catch(() => undefined)
  })
  await page.getByRole('link', { name: 'Next' }).click()
  await page.getByText('Loading...').waitFor()
  // The keys come 30 ms apart, yet the list of requests below holds a single one for the whole
  // word.
  await page.getByRole('searchbox').pressSequentially('skill-777', { delay: 30 })
  await expect
    .poll(() => names(page))
    .toEqual(['Skill-777', ...[0, 1, 2, 3, 4, 5, 6, 7, 8, 9].map((n) => `Skill-777${n}`)])
  // Lets go of the answer for page 2, which by now is out of date and must not replace the newer
  // list.
  late.resolve()
  await page.getByRole('link', { name: /^owner-0 / }).click()
  // `owner-0` ends with `Skill-1582`, so of the eleven matches only `Skill-777` remains.
  await expect.poll(() => names(page)).toEqual(['Skill-777'])
  // A new search or owner starts again at page 1, and choosing an owner keeps the search.
  expect(requests).toEqual(['?page=2', '?page=1&q=skill-777', '?page=1&q=skill-777&owner=owner-0'])

  // Back and forward show the lists that were seen before.
  await page.goBack()
  await expect.poll(async () => (await names(page)).length).toBe(11)
  await page.goForward()
  await expect.poll(() => names(page)).toEqual(['Skill-777'])

  // Takes away the recording route, so that just the next request fails and "Try again" gets
  // through to the server.
  await page.unrouteAll()
  await page.route('**/api/skills?*', (route) => route.abort(), { times: 1 })
  await page.getByRole('searchbox').fill('nothing like it')
  await page.getByText('The skills could not be loaded.').waitFor()
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText('No skills found').waitFor()
  // `count` doesn't wait, so it has to come after the message that shows the empty list.
  expect(await page.getByRole('navigation', { name: 'Pages' }).count()).toBe(0)
  await page.close()
})

test('a server without its catalogue says so', async () => {
  // A separate site, so that the folder that does not exist leaves the shared one alone.
  const empty = await startSite({ CATALOGUE_FOLDER: '/nowhere' })
  const page = await browser.newPage()
  expect((await page.goto(`${empty.address}/skills`))?.status()).toBe(500)
  await page.getByText('The skills could not be loaded.').waitFor()
  await page.getByRole('button', { name: 'Try again' }).waitFor()
  await page.close()
  await empty.close()
})

test('what is typed before the scripts are there is searched for as well', async () => {
  const page = await browser.newPage()
  const typed = Promise.withResolvers<void>()
  // Holds back the scripts until the field has been filled.
  await page.route('**/*.js', async (route) => {
    await typed.promise
    await route.continue()
  })
  // Waits for the start of the answer only. Waiting for the page to load would never end, as its
  // scripts are held until `typed` is resolved below.
  await page.goto(`${site.address}/skills`, { waitUntil: 'commit' })
  await page.getByRole('searchbox').fill('skill-9999')
  typed.resolve()
  await expect.poll(() => names(page)).toEqual(['Skill-9999'])
  await page.close()
})

test('a chosen skill says how to get it, and is downloaded with word of what is missing', async () => {
  // `Skill-3` gets files on disk, while `Skill-4` stands in the list without any, so its download
  // fails.
  await catalogue.write('owner-0/agent-skills/Skill-3/SKILL.md', 'Review queries.')
  await catalogue.write('owner-0/agent-skills/Skill-3/logo.png', Uint8Array.of(0x89, 0x50))
  const context = await browser.newContext({ permissions: ['clipboard-read', 'clipboard-write'] })
  const page = await openSkills(context)
  // The name must match exactly, or `Skill-3` would also find the rows from `Skill-30` to
  // `Skill-39` on the same page.
  const row = (name: string) =>
    page.getByRole('row').filter({ has: page.getByRole('link', { name, exact: true }) })

  const alerted = page.waitForEvent('dialog')
  // The click is not awaited yet: an open alert blocks the page, so the click may not finish until
  // the alert is dismissed.
  const clicked = row('Skill-4').getByRole('button', { name: 'Download skill' }).click()
  const alert = await alerted
  expect(alert.message()).toBe('Skill not found')
  await alert.dismiss()
  await clicked

  // The wait begins before the click, so that a quick download is not missed.
  const saved = page.waitForEvent('download')
  await row('Skill-3').getByRole('button', { name: 'Download skill' }).click()
  const file = await saved
  expect(file.suggestedFilename()).toBe('Skill-3.json')
  const content = JSON.parse(await readFile(await file.path(), 'utf8'))
  // The two bytes of `logo.png` are not valid UTF-8, so the file is left out here and named in the
  // panel instead.
  expect(content.files).toEqual([{ path: 'SKILL.md', content: 'Review queries.' }])

  const panel = page.getByRole('region', { name: 'Skill-3' })
  await panel.getByText('Not in the download, because they are too large or not text: logo.png').waitFor()
  await panel.getByText('search for “Skill-3”').waitFor()
  await panel.getByRole('button', { name: 'Copy install command' }).click()
  await panel.getByRole('button', { name: 'Copied' }).waitFor()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(
    'npx skills add owner-0/agent-skills',
  )

  // The panel stays while the list changes, and gives the keyboard back when it goes.
  await page.getByRole('link', { name: 'Next' }).click()
  await expect.poll(async () => (await names(page))[0]).toContain('Skill-101')
  await page.goBack()
  await expect.poll(async () => (await names(page))[0]).toContain('Skill-1')
  // Keys go to the element with the focus, so the panel must have it before Escape is pressed.
  await panel.focus()
  await page.keyboard.press('Escape')
  await expect.poll(() => panel.count()).toBe(0)
  expect(await page.evaluate(() => document.activeElement?.textContent)).toContain('Skill-3')
  await context.close()
})

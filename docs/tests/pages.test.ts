/*
 * Checks a running site as a reader or a crawler meets it, with plain requests and no browser. The
 * list of pages is read once from `/llms.txt` before the tests, and the tests on pages and links
 * walk through it. A page that is missing from that list would go unchecked, so the set-up also
 * compares the number of addresses with the number of lines.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Site, startSite } from './support/site.ts'

let site: Site
/** The addresses of all pages of the documentation. */
let pages: string[]

beforeAll(async () => {
  site = await startSite()
  const list = await read('/llms.txt')
  pages = [...list.matchAll(/^- \[.+?\]\((\S+)\): ./gm)].map(([, address = '']) => address)
  // Two lines of the list are not entries. An entry that the pattern fails to match makes the
  // numbers differ.
  expect(list.split('\n')).toHaveLength(pages.length + 2)
})
afterAll(() => site.close())

const read = async (path: string) => (await fetch(site.address + path)).text()
/**
 * Returns the first group of each match, not the whole match.
 */
const find = (html: string, pattern: RegExp) => [...html.matchAll(pattern)].map(([, found = '']) => found)

test('every page has its text, its Markdown and its picture, and is there at once', async () => {
  expect(pages.length).toBeGreaterThan(0)
  for (const page of pages) {
    let html = ''
    // A slow answer is measured again, since the machine may do other things at the same time.
    const measure = async () => {
      const started = performance.now()
      html = await read(page)
      return performance.now() - started
    }
    // Measures until one answer takes less than 100 ms or the poll runs out of time; `html` then
    // holds the last answer, which the checks below use.
    await expect.poll(measure, { message: page }).toBeLessThan(100)

    const markdown = await fetch(`${site.address}${page}.mdx`)
    expect(markdown.headers.get('Content-Type')).toMatch(/^text\/markdown/)
    const text = await markdown.text()
    const title = text.match(/^# (.+)\n\n/)?.[1] ?? '?'
    expect(html, page).toMatch(new RegExp(`<h1[^>]*>${RegExp.escape(title)}`))
    // Counts lines that begin with `# ` anywhere in the text, so such a line within a code block
    // counts as well.
    expect(text.match(/^# /gm), `${page} says its title once`).toHaveLength(1)

    // Drops the host from the address, so that the picture is fetched from the server under test.
    const picture = html.match(/property="og:image" content="[^"]*(\/og\/[^"]+)"/)?.[1]
    const image = await fetch(site.address + picture)
    const bytes = Buffer.from(await image.arrayBuffer())
    // A PNG file holds its width at byte 16 and its height at byte 20, both with the highest byte
    // first.
    expect([bytes.readUInt32BE(16), bytes.readUInt32BE(20)], page).toEqual([1200, 630])
  }
})

test('links to the other pages show a picture, too', async () => {
  for (const page of ['/', '/skills']) {
    expect(await read(page), page).toMatch(/property="og:image" content="[^"]*\/og\/docs\/image.png"/)
  }
})

test('every link within the site leads somewhere', async () => {
  const texts = new Map<string, string>()
  for (const page of ['/', '/skills', ...pages]) texts.set(page, await read(page))
  const dead: string[] = []
  for (const [page, html] of texts) {
    for (const link of new Set(find(html, /<(?:a|img)\b[^>]*?\b(?:href|src)="(\/[^"]*|#[^"]*)"/g))) {
      // Resolved against the page, so a bare `#place` leads to the page itself.
      const { pathname, hash } = new URL(link, site.address + page)
      const target = texts.get(pathname)
      // For pages already read, the place after `#` must exist in their HTML. For other targets a
      // successful answer is enough.
      const isThere =
        target === undefined ? (await fetch(site.address + pathname)).ok : hasPlace(target, hash)
      if (!isThere) dead.push(`${page} → ${link}`)
    }
  }
  expect(dead).toEqual([])
})

/**
 * Browsers' addresses encode characters such as Chinese ones, while an `id` holds them as they
 * are, so the hash is decoded before the two are compared.
 */
const hasPlace = (html: string, hash: string) =>
  !hash || find(html, /\bid="([^"]+)"/g).includes(decodeURIComponent(hash.slice(1)))

test('what names no page is not found, in any of its forms', async () => {
  for (const path of ['/docs/nothing', '/docs/nothing.mdx', '/og/docs/nothing/image.png']) {
    expect((await fetch(site.address + path)).status, path).toBe(404)
  }
  expect(await read('/docs/nothing')).toContain('找不到这一页')
})

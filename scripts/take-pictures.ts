/**
 * Takes the pictures of the web site and the README from the running application, in light and in dark.
 * `npm run pictures -- feishu` takes only those whose names have "feishu" in them.
 */
import { readdir, writeFile } from 'node:fs/promises'
import type { Locator, Page } from 'playwright-core'
import { openAgentWindow } from '#tests/support/agent-window.ts'
import type { Picture, Pictures } from './pictures/picture.ts'

const SCENES = new URL('pictures/', import.meta.url)
const IMAGES = new URL('../docs/public/images/', import.meta.url)

const wanted = process.argv[2] ?? ''
const pictures: Pictures = {}
for (const file of await readdir(SCENES))
  Object.assign(pictures, (await import(new URL(file, SCENES).href)).pictures)
const chosen = Object.entries(pictures).filter(([name]) => name.includes(wanted))
if (!chosen.length) {
  console.error(`No picture has "${wanted}" in its name. There are: ${Object.keys(pictures).join(', ')}`)
  process.exit(1)
}
for (const [name, picture] of chosen) await take(name, picture)

async function take(name: string, picture: Picture) {
  const {
    size = { width: 1280, height: 800 },
    language = 'zh',
    options,
    margin,
    lightOnly,
    alsoSmall,
  } = picture
  const names = { provider: 'Anthropic', model: 'claude-sonnet-4-5' }
  const window = await openAgentWindow({ language, theme: 'system' }, undefined, { names, ...options })
  try {
    await window.page.setViewportSize(size)
    window.page.setDefaultTimeout(10_000)
    const seen = await picture.show(window)
    for (const theme of lightOnly ? (['light'] as const) : (['light', 'dark'] as const)) {
      await window.page.emulateMedia({ colorScheme: theme })
      // Some parts of the page need a moment to be drawn again for the other theme.
      await window.page.waitForTimeout(500)
      const file = `${name}${theme === 'dark' ? '-dark' : ''}`
      await writeFile(new URL(`${file}.webp`, IMAGES), await capture(window.page, seen, margin))
      if (alsoSmall)
        await writeFile(new URL(`${file}-small.webp`, IMAGES), await capture(window.page, seen, margin, 1))
      console.log(file)
    }
  } finally {
    await window.close()
  }
}

/** Twice as fine as on the screen, since texts in pictures are read on every display. */
async function capture(page: Page, seen: Locator | Page, margin: Picture['margin'] = 0, scale = 2) {
  const box = 'boundingBox' in seen ? await seen.boundingBox() : { x: 0, y: 0, ...page.viewportSize() }
  if (!box?.width || !box.height) throw new Error('What the picture shows is not on the screen.')
  const [sides, ends] = typeof margin === 'number' ? [margin, margin] : margin
  const clip = {
    x: box.x - sides,
    y: box.y - ends,
    width: box.width + 2 * sides,
    height: box.height + 2 * ends,
    scale,
  }
  const session = await page.context().newCDPSession(page)
  const { data } = await session.send('Page.captureScreenshot', { format: 'webp', quality: 82, clip })
  await session.detach()
  return Buffer.from(data, 'base64')
}

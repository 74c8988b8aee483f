/** Puts many pictures onto one, small and numbered, so that all of them can be looked at at once. */
import { basename, resolve } from 'node:path'
import { listPictures, tellBelow, tellLeftOut } from './list-pictures.mjs'
import { withBrowser } from './shared/browser.mjs'
import { needOutput, Refusal, refuseToReplace, run, writeResult } from './shared/command-line.mjs'

/**
 * Lays up to 40 pictures out as a grid in a browser page and saves a screenshot of it. The numbers
 * count through the whole list, not through one sheet, so those on the picture match the names
 * printed below and the value for --from. The names are printed only once the file is written,
 * followed by what was left out and where to go on.
 */
const USAGE = `Usage: node overview.mjs FOLDER --out overview.png      or single pictures in place of the folder
  [--from 41]   where to go on: 40 pictures have room`

const MOST = 40

run(
  USAGE,
  {
    names: ['FOLDER'],
    most: Number.POSITIVE_INFINITY,
    options: { out: { type: 'string' }, from: { type: 'string' } },
  },
  async (options, places) => {
    const out = needOutput(options.out, 'overview.png')
    refuseToReplace(out, options.replace)
    const all = (await Promise.all(places.map((place) => listPictures(place)))).flat()
    // --from counts from 1 and the list from 0: 41 takes the indexes 40 to 79. At the end of the
    // list fewer come out, and a start behind it gives none, which is refused.
    const first = Number(options.from ?? 1)
    const chosen = all.slice(first - 1, first - 1 + MOST)
    if (!chosen.length)
      throw new Refusal(
        all.length
          ? `There are only ${all.length} pictures.`
          : 'There are no pictures that can be shown there.',
      )
    const data = await withBrowser(async (page) => {
      const items = chosen.map((path, index) => ({
        url: page.serveFile(resolve(path)),
        number: first + index,
      }))
      const cells = items.map(({ url, number }) => `<figure><img src="${url}"><b>${number}</b></figure>`)
      // Somewhat more columns than rows: 4 pictures give √5.2, thus 3 columns, and 40 give √52,
      // thus 8.
      const columns = Math.min(8, Math.ceil(Math.sqrt(chosen.length * 1.3)))
      const looks = `body{margin:0;padding:6px;display:grid;grid-template-columns:repeat(${columns},1fr);gap:6px;background:#fff;font:bold 17px sans-serif}figure{margin:0;height:${Math.round(1200 / columns)}px;position:relative;background:#e5e7eb}img{width:100%;height:100%;object-fit:contain}b{position:absolute;left:0;top:0;background:#000;color:#fff;padding:1px 6px}`
      // The width must be set before the page is laid out, since the height measured below depends
      // on it.
      await page.ask('Emulation.setDeviceMetricsOverride', {
        width: 1500,
        height: 900,
        deviceScaleFactor: 1,
        mobile: false,
      })
      await page.showPage(`<!doctype html><style>${looks}</style>${cells.join('')}`, '.')
      // The grid is often taller than the 900 pixels of the window, so its real height is measured
      // and the screenshot is told to reach beyond the window.
      const height = await page.evaluate(() => document.body.offsetHeight)
      const clip = { x: 0, y: 0, width: 1500, height, scale: 1 }
      return (await page.ask('Page.captureScreenshot', { format: 'png', captureBeyondViewport: true, clip }))
        .data
    })
    await writeResult(out, Buffer.from(data, 'base64'), options.replace)
    console.log(`Written: ${out}`)
    for (const [index, path] of chosen.entries())
      console.log(`${first + index}  ${places.length === 1 ? basename(path) : path}`)
    await tellLeftOut(places)
    await tellBelow(places)
    // With 100 pictures and --from 41, 80 are done, and the next sheet begins at 81.
    if (first - 1 + chosen.length < all.length)
      console.log(`${all.length} pictures in all: go on with --from ${first + chosen.length}`)
  },
)

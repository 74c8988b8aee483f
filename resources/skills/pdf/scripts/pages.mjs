/** Makes pictures of the pages of a PDF file: to look at scans and layouts, or to use them elsewhere. */
import { mkdir } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { createPdf } from './new-pdf.mjs'
import { readPageNumbers } from './page-numbers.mjs'
import { withBrowser } from './shared/browser.mjs'
import { needOutput, Refusal, refuseToReplace, run, writeResult } from './shared/command-line.mjs'
import { openPdf, sizeOf } from './shared/pdf-file.mjs'

const USAGE = `Usage: node pages.mjs FILE.pdf --out FOLDER
  [--pages 1-3,7]   only these; without it the first 10
  [--width 1200]    in pixels`

/** The colour that the browser shows around a page, and in the page's place until it is drawn. */
const BACKGROUND = [40, 40, 40]

run(
  USAGE,
  {
    names: ['FILE.pdf'],
    options: { pages: { type: 'string' }, width: { type: 'string' }, out: { type: 'string' } },
  },
  async (options, [path]) => {
    const folder = needOutput(options.out, 'pages')
    const width = Number(options.width ?? 1200)
    if (!(width >= 100 && width <= 4000)) throw new Refusal('The width can be 100 to 4000 pixels.')
    const pdf = await openPdf(path)
    const chosen = readPageNumbers(options.pages ?? `1-${Math.min(10, pdf.pages.length)}`, pdf.pages.length)
    const targets = chosen.map((index) => join(folder, `${basename(path, extname(path))}-${index + 1}.png`))
    for (const target of targets) refuseToReplace(target, options.replace)
    await mkdir(folder, { recursive: true })
    await withBrowser(async (page) => {
      for (const [place, index] of chosen.entries()) {
        const [across, down] = sizeOf(pdf, pdf.pages[index])
        // Each page is drawn as a file of its own: beside larger pages it would be smaller, and show a part of the next.
        const single = createPdf()
        single.addPages(pdf, [{ page: pdf.pages[index] }])
        const picture = await drawPage(page, single.toBytes(), {
          width,
          height: Math.round((width * down) / across),
        })
        await writeResult(targets[place], picture, options.replace)
        console.log(`Written: ${targets[place]}`)
      }
    })
    if (!options.pages && pdf.pages.length > chosen.length)
      console.log(`The file has ${pdf.pages.length} pages: ask for others with --pages.`)
  },
)

/** The longest that the script may run: a little less than the time that agents' commands get. */
const LONGEST_MS = 540_000

/** The browser does not say when a page of a document is drawn: until then its middle is as dark as its edge. */
async function drawPage(page, bytes, { width, height }) {
  const size = { width: width + 12, height: height + 12, deviceScaleFactor: 1, mobile: false }
  await page.ask('Emulation.setDeviceMetricsOverride', size)
  await page.open(`${page.serveBytes(bytes, '.pdf')}#toolbar=0&navpanes=0&view=Fit`)
  const capture = async () => (await page.ask('Page.captureScreenshot', { format: 'png' })).data
  let picture = await waitUntilStill(capture)
  while (await page.evaluate(isPlain, picture)) {
    if (performance.now() > LONGEST_MS)
      throw new Refusal('The browser has not drawn the page. Try again when this computer has less to do.')
    picture = await waitUntilStill(capture)
  }
  await page.open('about:blank')
  return Buffer.from(await page.evaluate(trim, picture, BACKGROUND), 'base64')
}

async function waitUntilStill(capture) {
  const start = Date.now()
  let last = await capture()
  const first = last
  while (Date.now() - start < 20_000) {
    await wait(150)
    const next = await capture()
    if (next === last && (next !== first || Date.now() - start > 6000)) break
    last = next
  }
  return last
}

/**
 * Runs in the browser: whether a picture has a single colour. That of a drawn page never has, since the page's edge shows.
 */
async function isPlain(data) {
  const picture = new Image()
  picture.src = `data:image/png;base64,${data}`
  await picture.decode()
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')
  context.drawImage(picture, 0, 0)
  const pixels = new Uint32Array(context.getImageData(0, 0, picture.width, picture.height).data.buffer)
  return pixels.every((pixel) => pixel === pixels[0])
}

/** Runs in the browser: cuts off the edge around the page. */
async function trim(data, background) {
  const picture = new Image()
  picture.src = `data:image/png;base64,${data}`
  await picture.decode()
  const canvas = Object.assign(document.createElement('canvas'), {
    width: picture.width,
    height: picture.height,
  })
  const context = canvas.getContext('2d')
  context.drawImage(picture, 0, 0)
  const { data: pixels } = context.getImageData(0, 0, canvas.width, canvas.height)
  const [centerX, centerY] = [canvas.width >> 1, canvas.height >> 1]
  // Whether a pixel lies outside of the page, whose shadow is a little lighter or darker than the background.
  const isEdge = (x, y) =>
    background.every((value, part) => Math.abs(pixels[(y * canvas.width + x) * 4 + part] - value) < 24)
  let [left, top, right, bottom] = [0, 0, canvas.width - 1, canvas.height - 1]
  const few = 40
  while (left < few && isEdge(left, centerY)) left += 1
  while (canvas.width - right < few && isEdge(right, centerY)) right -= 1
  while (top < few && isEdge(centerX, top)) top += 1
  while (canvas.height - bottom < few && isEdge(centerX, bottom)) bottom -= 1
  const [width, height] = [right - left + 1, bottom - top + 1]
  const result = Object.assign(document.createElement('canvas'), { width, height })
  result.getContext('2d').drawImage(canvas, -left, -top)
  return result.toDataURL('image/png').split(',')[1]
}

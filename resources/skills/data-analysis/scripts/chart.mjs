/** Draws a chart of a small table. */
import { extname } from 'node:path'
import { drawChart } from './draw-chart.mjs'
import { withBrowser } from './shared/browser.mjs'
import { needOutput, Refusal, refuseToReplace, run, writeResult } from './shared/command-line.mjs'
import { openTable } from './shared/workbook.mjs'

const USAGE = `Usage: node chart.mjs DATA.csv --out CHART.png       or CHART.svg
  DATA.csv: names in the first column, figures in the others, headings above them
  [--type column]   or bar, stacked, line, pie
  [--title "What it shows"] [--unit "€"]
  [--fonts FOLDER]   where the system has no Chinese letters`

run(
  USAGE,
  {
    names: ['DATA.csv'],
    options: {
      out: { type: 'string' },
      type: { type: 'string' },
      title: { type: 'string' },
      unit: { type: 'string' },
      fonts: { type: 'string' },
    },
  },
  async (options, [path]) => {
    const out = needOutput(options.out, 'chart.png')
    const ending = extname(out).toLowerCase()
    if (!['.png', '.svg'].includes(ending)) throw new Refusal('A chart becomes a .png or .svg file.')
    // Asked before the table is read and a browser is started, so that a refusal comes before the
    // slow work.
    refuseToReplace(out, options.replace)
    const [sheet] = await openTable(path)
    const [heads, ...rows] = [...sheet.rows()].map(({ cells }) => cells)
    // An empty sheet leaves `heads` undefined as well, so this has to stand before `heads` is
    // used.
    if (!rows.length) throw new Refusal(`${path} has no rows below its headings.`)
    // Column 1 holds the labels. Only columns with a heading cell are drawn: headings in 1, 2 and
    // 4 give the series 2 and 4.
    const columns = [...heads.keys()].filter((column) => column > 1)
    const series = columns.map((column) => ({
      name: String(heads.get(column).value),
      values: rows.map((cells) => {
        // An empty cell becomes null and keeps its place, since values and labels belong together
        // by their position; a 0 stays 0.
        const value = cells.get(column)?.value ?? null
        if (value !== null && typeof value !== 'number')
          throw new Refusal(`"${value}" below "${heads.get(column).value}" is no number.`)
        return value
      }),
    }))
    // `labels` and `series` come after the options, so that no option can overrule them.
    const { svg, width, height } = drawChart({
      ...options,
      labels: rows.map((cells) => String(cells.get(1)?.value ?? '')),
      series,
    })
    await writeResult(
      out,
      ending === '.svg' ? svg : await toPicture(svg, width, height, options.fonts),
      options.replace,
    )
    console.log(`Written: ${out}`)
  },
)

const toPicture = (svg, width, height, fonts) =>
  withBrowser(async (page) => {
    // The view is as large as the chart, and the factor doubles its pixels: 800 by 500 becomes a
    // picture of 1600 by 1000.
    await page.ask('Emulation.setDeviceMetricsOverride', {
      width,
      height,
      deviceScaleFactor: 2,
      mobile: false,
    })
    // Without these styles, the margin of the body would push the chart partly out of the view.
    await page.showPage(
      `<!doctype html><meta charset="utf-8"><style>body{margin:0}svg{display:block}</style>${svg}`,
      '.',
      fonts,
    )
    return Buffer.from((await page.ask('Page.captureScreenshot', { format: 'png' })).data, 'base64')
  })

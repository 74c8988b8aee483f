/** Joins PDF files, takes pages out of them, orders and turns them. */
import { createPdf } from './new-pdf.mjs'
import { readPageNumbers } from './page-numbers.mjs'
import { needOutput, Refusal, refuseToReplace, run, writeResult } from './shared/command-line.mjs'
import { openPdf } from './shared/pdf-file.mjs'

const USAGE = `Usage: node arrange.mjs ONE.pdf [PAGES] TWO.pdf [PAGES] … --out NEW.pdf
  PAGES: all, 1-3,7 or 5- ; also in another order, such as 3,1,2 or 9-1
  [--turn 90]   turns them to the right by 90, 180 or 270 degrees`

run(
  USAGE,
  {
    names: ['ONE.pdf'],
    most: Number.POSITIVE_INFINITY,
    options: { out: { type: 'string' }, turn: { type: 'string' } },
  },
  async (options, args) => {
    const out = needOutput(options.out, 'All.pdf')
    refuseToReplace(out, options.replace)
    const turn = Number(options.turn ?? 0)
    if (turn % 90) throw new Refusal('Pages can be turned by 90, 180 or 270 degrees.')
    const made = createPdf()
    // A file named several times, as in `a.pdf 3 b.pdf a.pdf 1`, is opened once, and its pages
    // come from the same object each time.
    const opened = new Map()
    // Counts different paths, not mentions: `a.pdf 1-3 a.pdf 7` is still a single file.
    const isSingle = new Set(args.filter((each) => !isPages(each))).size === 1
    let count = 0
    for (const [index, path] of args.entries()) {
      if (isPages(path)) {
        if (!index) throw new Refusal(`"${path}" must stand behind the file that it is about.`)
        continue
      }
      const pdf = opened.get(path) ?? (await openPdf(path))
      opened.set(path, pdf)
      // Looks one argument ahead: pages that follow a path belong to it, and a path followed by
      // another path, or by nothing, gives all its pages. The numbers that come back serve
      // directly as indexes into `pdf.pages`.
      const chosen = readPageNumbers(isPages(args[index + 1]) ? args[index + 1] : 'all', pdf.pages.length)
      const copied = made.addPages(
        pdf,
        chosen.map((number) => ({ page: pdf.pages[number], turn })),
      )
      made.addBeside(pdf, copied, isSingle)
      count += chosen.length
    }
    await writeResult(out, made.toBytes(), options.replace)
    console.log(`Written: ${out} (${count} pages)`)
  },
)

/**
 * Tells pages from paths by their letters alone: `5-` and `3,1,2` are pages, `2024.pdf` is a path,
 * but a file called just `2024` would be taken for pages.
 */
function isPages(text) {
  return text !== undefined && (text === 'all' || /^[\d,\s-]+$/.test(text))
}

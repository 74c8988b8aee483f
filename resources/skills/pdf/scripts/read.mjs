/** Shows the text of a PDF file. */
import { resolve } from 'node:path'
import { readPageNumbers } from './page-numbers.mjs'
import { run, writeResult } from './shared/command-line.mjs'
import { openPdf } from './shared/pdf-file.mjs'
import { readWords } from './shared/pdf-syntax.mjs'
import { readPageText } from './shared/pdf-text.mjs'

/**
 * Reads the text of the chosen pages and joins it below a line with the title and the page count.
 * `chosen` holds page indexes from zero, and `texts` runs parallel to it, so one position serves
 * both lists; people are shown the index plus one. Pages that gave next to no text are named at
 * the end, after the text itself.
 */
const USAGE = `Usage: node read.mjs FILE.pdf
  [--pages 1-3,7]   only these
  [--sorted]        line by line from the top, for tables and forms that come out mixed up
  [--out TEXT.txt]  into a file instead of here; read long documents this way`

run(
  USAGE,
  {
    names: ['FILE.pdf'],
    options: { pages: { type: 'string' }, sorted: { type: 'boolean' }, out: { type: 'string' } },
  },
  async (options, [path]) => {
    const pdf = await openPdf(path)
    const chosen = readPageNumbers(options.pages, pdf.pages.length)
    const texts = chosen.map((index) => readPageText(pdf, pdf.pages[index], { isSorted: options.sorted }))
    const title = readWords(pdf.info instanceof Map ? pdf.get(pdf.info.get('Title')) : undefined)
    const head = `${title ? `${title}, ` : ''}pages: ${pdf.pages.length}`
    // Blanks do not count, and fewer than three characters pass for nothing: a scan whose only
    // text is "12" is still named. The filter goes by the position in `chosen`, the map by the
    // page index.
    const empty = chosen
      .filter((_, index) => texts[index].replace(/\s/g, '').length < 3)
      .map((index) => index + 1)
    const text = `${[head, ...texts.map((each, index) => `--- Page ${chosen[index] + 1} ---\n${each}`)].join('\n\n')}\n`
    if (options.out) {
      const out = resolve(options.out)
      await writeResult(out, text, options.replace)
      console.log(`Written: ${out} (${chosen.length} pages)`)
    } else process.stdout.write(text)
    if (empty.length) {
      console.log(
        `\nNo text can be read on page ${empty.join(', ')}: ${pdf.hasStrangeFont ? 'its font does not say which letters it shows' : 'it is a picture, such as a scan'}. Look at it with pages.mjs.`,
      )
    }
  },
)

/** Makes a PDF file of a Markdown text or a web page on this machine. */
import { basename, dirname, extname, resolve } from 'node:path'
import querystring from 'node:querystring'
import { toPage } from './print-page.mjs'
import { withBrowser } from './shared/browser.mjs'
import { needOutput, Refusal, readText, refuseToReplace, run, writeResult } from './shared/command-line.mjs'
import { readLanguage } from './shared/text-language.mjs'

const USAGE = `Usage: node create.mjs TEXT.md --out NEW.pdf       or PAGE.html
  [--language de]    in which TEXT.md is written
  [--paper letter] [--landscape] [--no-page-numbers]
  [--fonts FOLDER]   where the system has no Chinese letters`

/**
 * Width and height of the upright sheet in inches, the unit that `Page.printToPDF` takes. The keys
 * are in lower case because the option is lowered before the lookup, so `--paper Letter` finds
 * `letter`.
 */
const PAPERS = {
  a4: [8.27, 11.69],
  a3: [11.69, 16.54],
  a5: [5.83, 8.27],
  letter: [8.5, 11],
  legal: [8.5, 14],
}
/**
 * The browser fills the elements of these two classes with the numbers while it prints. The look
 * is set inline because the page's own styles do not reach this template.
 */
const NUMBERS =
  '<div style="width:100%;text-align:center;font:8px sans-serif;color:#6b7280"><span class="pageNumber"></span> / <span class="totalPages"></span></div>'

run(
  USAGE,
  {
    names: ['TEXT.md or PAGE.html'],
    options: {
      out: { type: 'string' },
      language: { type: 'string' },
      paper: { type: 'string' },
      fonts: { type: 'string' },
      landscape: { type: 'boolean' },
      'no-page-numbers': { type: 'boolean' },
    },
  },
  async (options, [source]) => {
    const out = needOutput(options.out, 'Report.pdf')
    // Checked before the browser starts, so that a refusal comes before the slow work.
    refuseToReplace(out, options.replace)
    const size = PAPERS[(options.paper ?? 'a4').toLowerCase()]
    if (!size) throw new Refusal(`The paper can be ${Object.keys(PAPERS).join(', ')}.`)
    const language = readLanguage(options.language)
    // Matches .htm, .html, .xhtm and .xhtml in any case; a file with any other ending is read as
    // Markdown.
    const isPage = /^\.x?html?$/i.test(extname(source))
    const text = await readText(source)
    const html = isPage ? text : toPage(text, basename(source, extname(source)), language)
    const pdf = await withBrowser(async (page) => {
      await page.showPage(html, dirname(resolve(source)), options.fonts)
      // The function is run inside the page, so it can use nothing from this module, only what the
      // browser offers.
      const missing = await page.evaluate(findMissing)
      if (missing.length) {
        // `querystring.unescape` makes percent signs in addresses readable and, unlike
        // `decodeURIComponent`, does not throw on malformed ones.
        throw new Refusal(
          `These pictures do not show: ${missing.map(querystring.unescape).join(', ')}. They must be files beside the text, and no links out of its folder; nothing is loaded from the web.`,
        )
      }
      const { data } = await page.ask('Page.printToPDF', {
        paperWidth: size[0],
        paperHeight: size[1],
        landscape: options.landscape,
        printBackground: true,
        // A web page's own style may say how large its paper is.
        preferCSSPageSize: isPage,
        displayHeaderFooter: !options['no-page-numbers'],
        headerTemplate: '<span></span>',
        footerTemplate: NUMBERS,
        generateDocumentOutline: true,
        ...(isPage ? {} : { marginTop: 0.8, marginBottom: 0.8, marginLeft: 0.85, marginRight: 0.85 }),
      })
      // The browser answers with the file as base64 text, so it is decoded to bytes here.
      return Buffer.from(data, 'base64')
    })
    await writeResult(out, pdf, options.replace)
    console.log(`Written: ${out}`)
  },
)

/** Runs in the browser. Answers the pictures that could not be loaded. */
async function findMissing() {
  // Waits until the fonts in use have loaded or failed, which also holds the printing back, since
  // this runs before it.
  await document.fonts.ready
  return [...document.images]
    .filter((picture) => !picture.naturalWidth)
    .map((picture) => picture.getAttribute('src').slice(0, 200))
}

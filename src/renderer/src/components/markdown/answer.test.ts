/** How answers are drawn in a real browser. The page's security policy is off, since answers must be harmless without it. */
import { createServer } from 'node:http'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, onTestFailed } from 'vitest'
import { createChance } from '#tests/support/chance.ts'
import { listen } from '#tests/support/listen.ts'
import { openSamplePage, type SamplePage, test } from '#tests/support/sample-page.ts'
import { SOON } from '#tests/support/soon.ts'

let sample: SamplePage
let page: Page
/**
 * Grows through all tests and is not emptied between them, so a test has to compare with the count
 * it began with.
 */
const sentByPage: string[] = []
beforeAll(async () => {
  sample = await openSamplePage()
  page = sample.page
  page.on('websocket', (socket) =>
    socket.on('framesent', ({ payload }) => void sentByPage.push(payload.toString('utf8'))),
  )
})
// `sample` is still unset if opening the page failed; the question mark keeps that first error
// from being followed by a second one.
afterAll(() => sample?.close())
beforeEach(() => sample.show('Answers'))

const shown = () => page.getByRole('region', { name: 'Shown answer' })
/**
 * `fill` replaces what the field held, so each call shows its text alone.
 */
const show = (text: string) => page.getByRole('textbox', { name: 'Own answer' }).fill(text)

const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

/**
 * The numbers 1 to 9 each belong to one piece that would set `ran`, so a failing value tells which
 * piece ran last. The words "one" to "seven" are what the test clicks.
 */
const HOSTILE = `
<script>window.ran = 1</script> <img src=x onerror="window.ran = 2"> <iframe srcdoc="<script>top.ran = 3</script>"></iframe>
<meta http-equiv="refresh" content="0;url=https://outside.test/meta"><a href="https://outside.test/html">html</a>

[one](javascript:window.ran=4) [two](jav&#x09;ascript:window.ran=5) [three](data:text/html,<script>1</script>)
[four](file:///etc/passwd) [five](/other/page) [six](#place) [seven](//outside.test/x) <javascript:window.ran=6>

![p](https://outside.test/picture.png) ![r][ref] ![s](data:image/svg+xml,%3Csvg%20xmlns='http://www.w3.org/2000/svg'%20onload='top.ran=7'/%3E)

[ref]: https://outside.test/reference.png

\`\`\`mermaid
%%{init: {"securityLevel": "loose", "themeCSS": "svg { background: url(https://outside.test/css.png) }"}}%%
flowchart LR
  A["<img src=x onerror=top.ran=8><b>bold</b>"] --> B@{ img: "https://outside.test/node.png", label: "B" }
  B --> C[eight]
  style C fill:#fff,position:fixed
  click A call alert(1)
  click B "https://outside.test/click"
  click C href "javascript:top.ran=9" _top
\`\`\`
`

test('nothing in an answer runs, loads from outside or leads the window away', async () => {
  const { origin, href } = new URL(page.url())
  const outside: string[] = []
  // The listeners must stand before the text is shown, since a picture or script would act at
  // once. They stay on the shared page afterwards, but fill an array that belongs to this test.
  page.on('request', (request) => {
    const url = request.url()
    // Diagrams are drawn in a frame whose site is on this machine, so requests to it are allowed.
    if (!url.startsWith(origin) && !/^(data:|blob:|http:..\w+\.localhost:)/.test(url)) outside.push(url)
  })
  page.on('popup', (popup) => void outside.push(popup.url()))
  page.on('dialog', (dialog) => {
    outside.push(dialog.message())
    void dialog.dismiss()
  })

  await show(HOSTILE)
  const diagram = shown().locator('.diagram svg')
  await diagram.waitFor()
  // Found by text and not by role, because `TextLink` draws "#place" as a button and the other
  // addresses as links.
  for (const name of ['one', 'two', 'three', 'four', 'five', 'six', 'seven']) {
    await shown().getByText(name, { exact: true }).click()
  }
  // `force` skips the check that the label itself would receive the click, so it lands on whatever
  // lies uppermost at that place.
  for (const label of ['B', 'eight']) await diagram.getByText(label, { exact: true }).click({ force: true })

  // Code within a frame writes to `top.ran`, which is the `ran` of this page, so one look covers
  // both.
  expect({ outside, address: page.url(), ran: await page.evaluate('window.ran') }).toEqual({
    outside: [],
    address: href,
    ran: undefined,
  })
  // That nothing has run yet is not enough: elements and attributes that could still act are
  // looked for too. The pattern `href$` also finds `xlink:href`, and an address such as "#place"
  // would be reported, as it does not begin with "https:".
  const dangerous = await shown().evaluate((answer) =>
    [...answer.querySelectorAll('*')]
      .filter(
        ({ tagName, attributes }) =>
          /^(script|iframe|meta|object|foreignObject|image)$/i.test(tagName) ||
          [...attributes].some(
            ({ name, value }) => name.startsWith('on') || (/href$/.test(name) && !value.startsWith('https:')),
          ),
      )
      .map((element) => element.outerHTML),
  )
  expect(dangerous).toEqual([])
})

test('Chinese words are bold where their model has marked them', async () => {
  // By the rules of CommonMark, `**` between a punctuation mark and a letter cannot close, as in
  // "：**条", nor can it open between a letter and a quotation mark, as in "和**“".
  await show('- **请注意：**条款标题\n- 《**合同**》和**“价格”**一栏')
  await expect
    .poll(() => shown().locator('strong').allInnerTexts(), SOON)
    .toEqual(['请注意：', '合同', '“价格”'])
  expect(await shown().innerText()).not.toContain('*')
})

test('a bare address ends where its Chinese sentence goes on', async () => {
  await show(`见 https://a.test/x?y=1。然后打开 www.b.test，或（https://c.test/路径）。

| [https://d.test/一，二](https://d.test/一，二) | <https://e.test/三，四> | one<br>two<BR />three |
|---|---|---|`)
  // The fifth link is the last one, so the whole text has been drawn when it is there.
  await shown().getByRole('link').nth(4).waitFor()
  const links = await shown()
    .getByRole('link')
    .evaluateAll((all) => all.map((link) => [link.textContent, decodeURI(link.getAttribute('href') ?? '')]))
  // A bare address ends at "。" or "）" but keeps Chinese letters such as "路径". Within brackets or
  // "<>" the end is marked, and "，" belongs to the address.
  expect(links).toEqual([
    ['https://a.test/x?y=1', 'https://a.test/x?y=1'],
    ['www.b.test', 'http://www.b.test/'],
    ['https://c.test/路径', 'https://c.test/路径'],
    ['https://d.test/一，二', 'https://d.test/一，二'],
    ['https://e.test/三，四', 'https://e.test/三，四'],
  ])
  expect(await shown().locator('p').innerText()).toBe(
    '见 https://a.test/x?y=1。然后打开 www.b.test，或（https://c.test/路径）。',
  )
  expect(await shown().getByRole('columnheader').nth(2).innerText()).toBe('one\ntwo\nthree')
})

test('a formula shows as text that keeps its braces, and a price as it was written', async () => {
  // Each doubled backslash is a single one in the page. The round brackets and the star lose
  // theirs, while the braces and `\,` keep them.
  await show('If \\(\\{1,2\\}\\) or $\\frac{x}{2}\\,dx$: 5$ to $10 or $20_000\\*.')
  await expect
    .poll(() => shown().innerText(), SOON)
    .toBe('If (\\{1,2\\}) or $\\frac{x}{2}\\,dx$: 5$ to $10 or $20_000*.')
})

test('no column of a wide table is so narrow that its Chinese stands upright', async () => {
  // An address of 221 letters without a space, in four of the seven columns, presses on the three
  // short ones.
  const address = `https://example.test/${'x'.repeat(200)}`
  await show(`| 供应商 | 日期 | 无 | ${'网址 |'.repeat(4)}
|${'---|'.repeat(7)}
| 上海华东电子有限公司 | 2026-12-31 | 无 | ${`${address} |`.repeat(4)}`)
  await shown().getByRole('cell').nth(6).waitFor()
  const heights = await shown()
    .getByRole('cell')
    .evaluateAll((cells) =>
      cells.slice(0, 3).map((cell) => {
        // A range measures the text alone: the box of a cell is as high as its row, and so as its
        // highest neighbour.
        const text = document.createRange()
        text.selectNodeContents(cell)
        return Math.round(text.getBoundingClientRect().height / 20)
      }),
    )
  // Counted in lines of about 20 pixels: the ten letters of the company may take two lines, while
  // the date and the single letter take one.
  expect(heights).toEqual([2, 1, 1])
})

test('a link opens in the browser of the user, by a click and only then', async () => {
  await show('[web](https://example.test/a?b=1) and [mail](mailto:anna@example.test)')
  const opened = () => sentByPage.filter((frame) => frame.includes('ShellService.openUrl'))
  const before = opened().length
  await shown().getByRole('link', { name: 'web' }).hover()
  expect(opened()).toHaveLength(before)
  await shown().getByRole('link', { name: 'web' }).press('Enter')
  // A middle click would open a tab of its own if the page left it to the browser. It has to send
  // the same call as Enter does, and the count of pages below stays at 1.
  await shown().getByRole('link', { name: 'mail' }).click({ button: 'middle' })
  await expect.poll(() => opened().length - before, SOON).toBe(2)
  // The last frame but one is that of the first link, since Enter was pressed before the middle
  // click.
  expect(opened().at(-2)).toContain('https://example.test/a?b=1')
  expect(page.context().pages()).toHaveLength(1)

  await show(
    '[https://bank.test/in](https://example.test/) [www.bank.test](https://bank.test/a) https://a.test',
  )
  await expect
    .poll(() => shown().getByRole('link').allInnerTexts(), SOON)
    .toEqual(['https://bank.test/in (example.test)', 'www.bank.test', 'https://a.test'])
})

test('a picture from outside is loaded once the user asks for it', async () => {
  const asked: (string | undefined)[] = []
  const server = await listen(
    createServer((request, response) => {
      asked.push(request.url)
      response.writeHead(200, { 'Content-Type': 'image/png' }).end(PIXEL)
    }),
  )
  const { host } = new URL(server.address)

  await show(`![A chart](${server.address}/chart.png) and ![gone](http://127.0.0.1:1/x.png)`)
  // `host` includes the port, and so does the name of the button.
  const load = shown().getByRole('button', { name: `Load the picture from ${host}` })
  await load.hover()
  expect(asked).toEqual([])
  await load.click()
  const picture = shown().getByRole('img', { name: 'A chart' })
  // The element is there before its data is read, with a natural width of 0; a width of 1 shows
  // that the picture has really arrived.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth), SOON).toBe(1)
  await shown().getByRole('button', { name: 'Load the picture from 127.0.0.1:1' }).click()
  await shown().getByRole('alert').waitFor()
  await server.close()
})

test('texts that nest or go on without end are shown in good time', async () => {
  // Each text fits a branch of `TANGLED` in `MarkdownBlock.tsx`: more than 30 marks at the start
  // of a line, a line of over 10,000 letters, or 200 spaces in front, which the nested list
  // reaches at its 101st entry.
  const texts = [
    '> '.repeat(20_000),
    `${'1. '.repeat(3_000)}\n`.repeat(20),
    `${'['.repeat(50_000)}](x)`,
    `${'*a _b '.repeat(30_000)}`,
    Array.from({ length: 400 }, (_, depth) => `${'  '.repeat(depth)}- x`).join('\n'),
    `| ${'a | '.repeat(5_000)}\n|${'-|'.repeat(5_000)}`,
  ]
  // No time is measured: a text that keeps the page busy fails because the wait for the paragraph
  // after it runs out.
  for (const text of texts) {
    await show(`${text}\n\nend`)
    await shown().getByText('end', { exact: true }).waitFor()
  }
})

/** Pieces of Markdown as models write them, some broken off. The test joins them at random. */
const PIECES = [
  'word ',
  '代入公式：',
  '**Result:**',
  '*a _b',
  '`code` ',
  'https://a.test/x。',
  '[x](y',
  '[^1]',
  '\n',
  '\n\n',
  '$a_{1}*b$',
  '\\( \\{1,2\\} \\)',
  '\\(\n=\\)',
  '\n$$\nE = mc^2\n$$',
  '\n\\[\nx = 1,\ny = 2\n\\]',
  '$$a &= b \\\\\n+ c$$',
  '# Title\n',
  '- [ ] task',
  '---\n',
  '[z]: /a\n',
  '<details>\n',
  '<!-- ',
  '```ts\nlet a\n',
  '\n```\n',
  '\n| a | b |\n|---|---|\n| c | `d|e` |\n| $x$ | \\( y',
  'long '.repeat(400),
]
/**
 * Four spaces make indented code where a paragraph could begin, and the others put the pieces into
 * lists, quotations and table rows.
 */
const PREFIXES = ['', '- ', '1. ', '> ', '    ', '| ']

/** `STEPS` in the environment makes this test go further, and `SEED` makes it go the same way again. */
test('whatever models write is drawn, whole or broken off', async () => {
  const seed = Number(process.env.SEED ?? 7)
  const { random, pick } = createChance(seed)
  // Declared outside the loop so that the message on failure can name the text that was shown
  // last.
  let text = ''
  onTestFailed(() => console.log(`Seed ${seed}, at ${JSON.stringify(text)}`))
  const write = () => {
    const prefix = pick(PREFIXES)
    // `Array.from` drops the fraction of a length: when `random()` gives 0.6, the length is 3.4
    // and three pieces are joined.
    const written = Array.from({ length: 1 + random() * 4 }, () => pick(PIECES)).join('')
    // Further lines of a list entry are indented as far as its first letter, and those of a quotation begin with its mark.
    return prefix + written.replaceAll('\n', `\n${prefix === '> ' ? prefix : ' '.repeat(prefix.length)}`)
  }
  for (let step = 0; step < Number(process.env.STEPS ?? 200); step++) {
    const whole = Array.from({ length: 1 + random() * 3 }, write).join('\n')
    // A factor below 1 breaks the text off, at 0.3 after 80 percent of it; from 0.5 on the factor
    // is 1 or more, and `slice` leaves the text whole.
    text = whole.slice(0, whole.length * (0.5 + random()))
    await show(text)
    // `prose-plain` marks a text that could not be drawn and shows as it was written.
    expect(await shown().locator('.prose-plain').count()).toBe(0)
  }
})

test('each text begins at the side where its script does, and code within it at the left', async () => {
  await show('שלום `a(b)`.\n\nHello שלום\n\n- مرحبا\n\n| שם |\n|---|\n| 1 |')
  await shown().getByRole('table').waitFor()
  const directions = await shown()
    .locator('p, code, ul, table')
    .evaluateAll((found) =>
      found.map((element) => `${element.tagName} ${getComputedStyle(element).direction}`),
    )
  // In the order of the page: the second paragraph stays at the left although Hebrew follows in
  // it, since its first letter decides, and code keeps its direction within a paragraph that runs
  // the other way.
  expect(directions).toEqual(['P rtl', 'CODE ltr', 'P ltr', 'UL rtl', 'TABLE rtl'])
})

test('the notes of a text of any length are numbered through it and stand below it', async () => {
  // Eight paragraphs of 7,200 letters each: long in all, yet below the 10,000 letters in a line at
  // which `TANGLED` gives up, and below the `LONGEST_SHOWN` of `MarkdownContent`.
  const chapters = `${'A long paragraph. '.repeat(400)}\n\n`.repeat(8)
  // The notes stand in the opposite order to their marks: "a" becomes 1 because its mark comes
  // first. "[^B]" finds "[^b]", and "[^c]" within code is no mark.
  const notes = '[^b]: Second `[^c]`\n[^a]: First, see [web]\n\n    - with a list\n\nThe end.'
  await show(`One[^a] \`[^x]\`.\n\n${chapters}- Two[^B]\n\n${notes}\n\n[web]: https://example.test`)
  const list = shown().getByRole('region', { name: 'Footnotes' }).getByRole('listitem')
  // The list within the first note has an entry of its own, so its text comes twice: as part of
  // the note and by itself.
  expect(await list.allInnerTexts()).toEqual(['First, see web\n\nwith a list', 'with a list', 'Second [^c]'])
  // The address of this link is defined at the end of the text, outside the note, and reaches it
  // through `definitions`.
  await list.getByRole('link', { name: 'web' }).waitFor()

  await shown().getByText('Two').getByRole('button', { name: 'Footnote 2' }).click()
  // The jump has to move the focus too, so that the keyboard goes on from the note; the way back
  // ends on the mark, whose text is "2".
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('Second [^c]')
  await list.last().getByRole('button', { name: 'Back to the text' }).click()
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('2')
  expect(await shown().innerText()).toContain('The end.')
})

test('code is coloured under the names that models give to its language', async () => {
  const names = ['html', 'svg', 'rs', 'dockerfile', 'shell', 'py', 'c++']
  // One line serves all languages: its quoted words, its tag and its "#" give each of them
  // something to colour.
  await show(names.map((name) => `\`\`\`${name}\n<a b="c"> # "d" 1\n\`\`\`\n`).join('\n'))
  for (const name of names) {
    const code = shown().getByRole('group', { name: `Code in ${name}`, exact: true })
    await code.locator('.code-string, .code-keyword, .code-comment').first().waitFor()
  }
})

test('what one copies keeps its form', async () => {
  const code = 'if (a) {\n\n  b()\n}\n\n// end'
  // `FencedCode` keeps the name up to the first letter that its pattern does not take, so
  // "ts:src/a.ts" becomes "ts".
  await show(`\`\`\`ts:src/a.ts\n${code}\n\`\`\`\n\n| n | m |\n|---|---|\n| 1 | 2 |`)
  const block = shown().getByRole('group', { name: 'Code in ts' })
  // Colouring splits the code into elements, and the copy has to be right in that state, so the
  // test waits for it.
  await block.locator('.code-comment').waitFor()
  const copy = (selector: string) =>
    shown()
      .locator(selector)
      .evaluate((element) => {
        getSelection()?.selectAllChildren(element)
        return getSelection()?.toString()
      })
  expect(await copy('.code')).toBe(code)
  // Tabs between cells and a line for each row are what a spreadsheet takes as a table.
  expect(await copy('table')).toBe('n\tm\n1\t2\n')

  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await block.getByRole('button', { name: 'Copy' }).click()
  // Waits for the button to report success, as reading sooner could give what the clipboard held
  // before.
  await block.getByRole('button', { name: 'Copied' }).waitFor()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(code)
})

test('a long answer is drawn as it arrives, and nothing that is finished is drawn again', async () => {
  const answer = page.getByRole('region', { name: 'Long answer' })
  await page.getByRole('button', { name: 'Stream a long answer' }).click()
  // A handle stays with this very element, where a locator would find its successor. If React
  // replaced the element, `isConnected` below would be false.
  const first = await answer.locator('p, .code').first().elementHandle()
  const code = await answer.locator('.code-keyword').first().elementHandle()
  // By this chapter much text has come after the two elements, so they have been through many
  // updates.
  await answer.getByRole('heading', { name: 'Chapter 12' }).waitFor()
  await answer.getByRole('button', { name: 'Footnote 11' }).waitFor()
  expect(await first?.evaluate((element) => element.isConnected)).toBe(true)
  expect(await code?.evaluate((element) => element.isConnected)).toBe(true)
})

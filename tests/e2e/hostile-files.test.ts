/** Files that somebody wrote to harm whoever looks at them, opened as the agent opens any file. */
import { readFile, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { join } from 'node:path'
import JSZip from 'jszip'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type AgentWindow, openAgentWindow } from '../support/agent-window.ts'
import { blackPicture } from '../support/black-picture.ts'
import { listen, type OpenServer } from '../support/listen.ts'
import { openPreview } from '../support/open-preview.ts'
import { SOON } from '../support/soon.ts'

let work: AgentWindow
let outside: OpenServer
const visits: string[] = []
beforeAll(async () => {
  work = await openAgentWindow()
  outside = await listen(
    createServer((request, response) => {
      visits.push(request.url ?? '')
      response.setHeader('Access-Control-Allow-Origin', '*').end('')
    }),
  )
})
afterAll(() => Promise.all([work.close(), outside.close()]))

/** A script that shows that it ran: it leaves a mark in the window, and leads the window to another address. */
const harm = (name: string) =>
  `window.harmed = '${name}'; try { top.location = '${outside.address}/${name}' } catch {}`

const FILES: Record<string, () => string | Promise<Buffer>> = {
  'page.html':
    () => `<title>Seen</title><p>Seen</p><meta http-equiv=refresh content="0;${outside.address}/refresh">
    <img src="${outside.address}/picture"><script>${harm('page')}</script>
    <script>fetch('${outside.address}/fetch').catch(() => 0); setTimeout(() => { while (true); }, 500)</script>`,
  'text.md': () => `Seen <img src=x onerror="${harm('text')}"> <script>${harm('text')}</script>

![picture](${outside.address}/markdown) ![file](file://127.0.0.1/share/a.png)

[link](javascript:harm())`,
  'picture.svg':
    () => `<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20" onload="${harm('svg')}">
    <script>${harm('svg')}</script><image href="${outside.address}/svg" width="9" height="9"/></svg>`,
  'letter.docx': writeLetter,
  'book.pdf': () => `%PDF-1.7
    1 0 obj << /Type /Catalog /Pages 2 0 R /OpenAction << /S /URI /URI (${outside.address}/open) >> >> endobj
    2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
    3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 200 100] /Contents 4 0 R
      /Resources << /Font << /F 5 0 R >> >> /AA << /O << /S /JavaScript /JS (${harm('book')}) >> >>
      /Annots [<< /Subtype /Link /Rect [0 0 200 100] /A << /S /URI /URI (javascript:harm) >> >>] >> endobj
    4 0 obj << /Length 34 >> stream
BT /F 20 Tf 20 40 Td (Seen) Tj ET
endstream endobj
    5 0 obj << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> endobj
    trailer << /Root 1 0 R >>`,
}

/** A letter with a link that is a script, and a picture that lies elsewhere. */
async function writeLetter(): Promise<Buffer> {
  const letter = new URL('../../src/main/ipc/fs/letter.docx', import.meta.url)
  const archive = await JSZip.loadAsync(await readFile(letter))
  const links = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
  const target = `javascript:${harm('letter')}`.replaceAll("'", '&apos;')
  archive.file(
    'word/_rels/document.xml.rels',
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">
      <Relationship Id="rId1" Type="${links}/hyperlink" Target="${target}" TargetMode="External"/></Relationships>`,
  )
  archive.file(
    'word/document.xml',
    `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:r="${links}"><w:body>
      <w:p><w:hyperlink r:id="rId1"><w:r><w:t>Seen</w:t></w:r></w:hyperlink></w:p></w:body></w:document>`,
  )
  return archive.generateAsync({ type: 'nodebuffer' })
}

test.each(Object.keys(FILES))('%s does nothing but show itself', async (name) => {
  const { app, page, folder } = work
  await writeFile(join(folder, name), (await FILES[name]?.()) ?? '')
  await openPreview(work, name)
  const content = page.locator('.preview-body')
  await content.locator('iframe, img, .prose, .pdf-text span').first().waitFor()
  await page.waitForTimeout(1000)
  for (const link of await content.getByText(/^(?:Seen|link)$/).all()) await link.click()

  // The window goes on, even beside a page that never rests.
  expect(await page.evaluate(() => Reflect.get(window, 'harmed'))).toBeUndefined()
  expect(new URL(page.url()).origin).toBe(new URL(app.address).origin)
  expect(visits).toEqual([])
})

test('a page that hangs gives way to its next version', async () => {
  const { page, folder } = work
  const write = (text: string) => writeFile(join(folder, 'endless.html'), text)
  await write('<script>while (true);</script>')
  await openPreview(work, 'endless.html')
  await write('<p>Mended</p>')
  await page.frameLocator('.preview-body iframe').getByText('Mended').waitFor()
})

test('a small file with an endless picture costs neither time nor memory', async () => {
  const { page, folder } = work
  const levels = Array.from({ length: 9 }, (_, level) => {
    return `<g id="g${level + 1}">${`<use href="#g${level}"/>`.repeat(10)}</g>`
  })
  const drawing = `<rect id="g0" width="3" height="3"/>${levels.join('')}`
  await writeFile(join(folder, 'nested.svg'), `<svg xmlns="http://www.w3.org/2000/svg">${drawing}</svg>`)
  await writeFile(join(folder, 'vast.png'), blackPicture(20_000))
  await writeFile(join(folder, 'small.png'), blackPicture(20))
  const pictures = ['![nested](nested.svg) ![small](small.png)', ...Array(300).fill('![vast](vast.png)')]
  await writeFile(join(folder, 'pictures.md'), pictures.join(' '))

  await page.evaluate(() => {
    const frames = { last: performance.now(), longest: 0 }
    const measure = (now: number) => {
      frames.longest = Math.max(frames.longest, now - frames.last)
      frames.last = now
      requestAnimationFrame(measure)
    }
    requestAnimationFrame(measure)
    Object.assign(globalThis, { frames })
  })
  await openPreview(work, 'pictures.md')
  const content = page.locator('.preview-body')
  const small = content.getByRole('img', { name: 'small' })
  await expect.poll(() => small.evaluate((image: HTMLImageElement) => image.naturalWidth), SOON).toBe(20)
  await expect.poll(() => content.getByText('too large to be shown').count(), SOON).toBe(301)
  // Drawn without any care, the pictures hold the page up for half a minute. This limit is for a machine that runs all other
  // tests as well.
  expect(await page.evaluate<number>('frames.longest')).toBeLessThan(1500)
})

/** The skill for PDF files. */
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { symlink, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { networkInterfaces } from 'node:os'
import { join } from 'node:path'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, onTestFinished, test } from 'vitest'
import { bytes, folder, pictureSize, SKILLS, testCases, text, use } from './use-skills.ts'

/**
 * The path starts from the working directory, so the tests have to be started in the folder that
 * holds node_modules.
 */
const FONTS = join(process.cwd(), 'node_modules/@fontsource-variable/noto-sans-sc')

/**
 * Gives one string for each page, in page order, with all white space taken out. How the text is
 * split into items and where gaps are drawn therefore does not matter: "First 季" is compared as
 * "First季".
 */
async function pdfText(name: string) {
  // pdf.js refuses a Buffer of Node, though that is a Uint8Array as well, so the bytes are copied
  // into a plain one.
  const pdf = await getDocument({ data: new Uint8Array(await bytes(name)), verbosity: 0 }).promise
  // Pages are numbered from 1 in pdf.js, the index from 0. The pages are read at the same time,
  // and Promise.all below puts them back in order.
  const pages = Array.from({ length: pdf.numPages }, async (_, index) => {
    const { items } = await (await pdf.getPage(index + 1)).getTextContent()
    // Marks in the content come as items without a str. They count as empty text.
    return items.map((item) => ('str' in item ? item.str : '')).join(' ')
  })
  return (await Promise.all(pages)).map((text) => text.replace(/\s/g, ''))
}

/**
 * Reads the fields of the first page only, in the order of its /Annots. The cases below tell
 * fields apart by this order, so a change of it in FORM changes what they expect.
 */
async function pdfFields(name: string) {
  const pdf = await getDocument({ data: new Uint8Array(await bytes(name)), verbosity: 0 }).promise
  return (await pdf.getPage(1)).getAnnotations()
}

/** A form without the table that tells where its objects lie, as some programs write it. */
const FORM = `%PDF-1.4
1 0 obj <</Type/Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R 5 0 R]>> >> endobj
2 0 obj <</Type/Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type/Page /Parent 2 0 R /MediaBox [0 0 300 200] /Annots [4 0 R 5 0 R]>> endobj
4 0 obj <</Type/Annot /Subtype/Widget /FT/Tx /T (name) /MaxLen 0 /Rect [10 10 90 30]>> endobj
5 0 obj <</Type/Annot /Subtype/Widget /FT/Btn /T (agree) /Rect [10 50 30 70] /AP <</N <</Yes 6 0 R>> >> >> endobj
6 0 obj <</Type/XObject /Subtype/Form /BBox [0 0 9 9] /Length 12>> stream
0 0 9 9 re f
endstream endobj
trailer <</Root 1 0 R>>
`

/** Two boxes of one name, of which one is ticked. */
const YES_OR_NO = FORM.replace(/^5 0 obj.*$/m, () => {
  // The number also gives the place: box 7 lies at [70 50 79 59] and box 8 at [80 50 89 59], so
  // they do not overlap. Both use the drawing in object 6, and only the name of the state, Yes or
  // No, tells them apart.
  const box = (number: number, value: string) =>
    `${number} 0 obj <</Type/Annot /Subtype/Widget /Parent 5 0 R /Rect [${number}0 50 ${number}9 59] /AP <</N <</${value} 6 0 R>> >> >> endobj`
  // Name and type stand once, in the parent, and the boxes get them through /Parent. The page then
  // has to list the boxes in place of the parent, which the replacement after this one sees to.
  // The text field is no longer on the page, though the form still names it.
  return `5 0 obj <</FT/Btn /T (agree) /Kids [7 0 R 8 0 R]>> endobj\n${box(7, 'Yes')}\n${box(8, 'No')}`
}).replace('/Annots [4 0 R 5 0 R]', '/Annots [7 0 R 8 0 R]')

/** A form as authorities give them out: anybody may open it, and only fill it in. */
const LOCKED_FORM = FORM.replace(
  '/Root 1 0 R',
  `/Root 1 0 R /ID [<61> <61>] /Encrypt <</Filter/Standard /V 4 /R 4 /Length 128 /P -4 /CF <<>> /StmF/Identity /StrF/Identity /O <${'00'.repeat(32)}> /U <a38e8f09147ec9d9349b40dfb253d499${'00'.repeat(16)}>>>`,
)

/** A form that is filled in. Its page has Hebrew words as they are drawn, letter by letter from the left. */
const FILLED_IN = FORM.replace('/T (name)', '/T (name) /V (Maria)')
  .replace(
    '/MediaBox [0 0 300 200]',
    '/MediaBox [0 0 300 200] /Contents 7 0 R /Resources <</Font <</F 8 0 R>> >>',
  )
  .replace(
    'trailer',
    `7 0 obj <</Length 72>> stream
BT /F 12 Tf 10 100 Td <01020304> Tj ET
BT /F 12 Tf 10 35 Td <05> Tj ET
endstream endobj
8 0 obj <</Type/Font /Subtype/Type1 /BaseFont/X /Encoding <</Differences [1 /uni05DD /uni05D5 /uni05DC /uni05E9 /N]>> >> endobj
trailer`,
  )

// The commands of a case run one after the other, so a later one can take up the file that an
// earlier one has written. What look returns is compared with expected.
testCases([
  {
    name: 'a PDF form is read with what was filled in, and Hebrew from the right',
    files: { 'form.pdf': FILLED_IN },
    commands: [['pdf/read.mjs', 'form.pdf', '--out', 'text.txt']],
    // The codes 1 to 4 draw ם, ו, ל and ש from the left, so the word is right only when it is
    // turned round. The order of the three finds is that of the page from top to bottom: the word
    // at height 100, N at 35, and the field between 10 and 30.
    look: () => text('text.txt'),
    expected: expect.stringMatching(/שלום\s+N\s+Maria/),
  },
  {
    name: 'the table of an Arabic text begins at the right in a PDF file',
    // Most words here are names of products, which are read from the left, but the table still begins at the right.
    files: { 'a.md': '|البند|السعر|\n|-|-|\n|Desk|640|\n|Lamp Nova|90|\n' },
    commands: [['pdf/create.mjs', 'a.md', '--language', 'ar', '--out', 'a.pdf', '--no-page-numbers']],
    // In a table that begins at the right, the first column has the greater distance from the left
    // edge. "Desk" is in the first column and "640" in the second, so Desk must have the greater
    // number.
    look: async () => {
      const pdf = await getDocument({ data: new Uint8Array(await bytes('a.pdf')), verbosity: 0 }).promise
      const { items } = await (await pdf.getPage(1)).getTextContent()
      // The fifth number of the transform of an item is its horizontal position. Each text becomes
      // a pair of its words and that position.
      const found = items.flatMap((item) => ('str' in item ? [[item.str, item.transform[4]] as const] : []))
      // The key 640 is the text of the price cell, and its value is where that cell is drawn, not
      // the amount.
      const { Desk = 0, 640: price = 0 } = Object.fromEntries<number>(found)
      return [Desk > price, (await pdf.getMetadata()).info]
    },
    expected: [true, expect.objectContaining({ Language: 'ar-EG' })],
  },
  {
    name: 'a text becomes a PDF, whose pages are ordered anew, read and looked at',
    files: { 'a.md': '# First 季\n\n<!-- page break -->\n\n## Second\n\n- *efficient* work，5 m²\n' },
    commands: [
      ['pdf/create.mjs', 'a.md', '--out', 'a.pdf', '--no-page-numbers', '--fonts', FONTS],
      ['pdf/arrange.mjs', 'a.pdf', '2,1', 'a.pdf', '--out', 'b.pdf'],
      ['pdf/read.mjs', 'b.pdf', '--pages', '1', '--out', 'b.txt'],
      ['pdf/pages.mjs', 'b.pdf', '--pages', '1', '--width', '300', '--out', 'pages'],
    ],
    // The arguments "a.pdf 2,1 a.pdf" mean page 2, page 1 and then the whole file again, which
    // makes four pages: Second, First, First, Second. Page 1 of b.pdf is therefore "Second" for
    // the text and the picture too. A page 300 wide is to be about 424 high, as on A4 paper, and
    // the tolerance of 0.02 leaves room for whole pixels.
    look: async () => [await pdfText('b.pdf'), await text('b.txt'), await pictureSize('pages/b-1.png')],
    expected: [
      ['Secondefficientwork，5m²', 'First季', 'First季', 'Secondefficientwork，5m²'],
      expect.stringMatching(/--- Page 1 ---\nSecond\n+efficient work，5 m²\n$/),
      expect.toSatisfy(
        ([width, height]: number[]) => Math.abs((height ?? 0) / (width ?? 1) - Math.SQRT2) < 0.02,
      ),
    ],
  },
  {
    name: 'what pages hold without showing it stays hidden in a new order',
    files: {
      'a.pdf': `%PDF-1.5
1 0 obj <</Type/Catalog /Pages 2 0 R /OCProperties <</OCGs [4 0 R 5 0 R] /D <</OFF [5 0 R]>> >> >> endobj
2 0 obj <</Type/Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type/Page /Parent 2 0 R /MediaBox [0 0 9 9] /Resources <</Properties <</A 4 0 R /B 5 0 R>> >> >> endobj
4 0 obj <</Type/OCG /Name (Questions)>> endobj
5 0 obj <</Type/OCG /Name (Answers)>> endobj
trailer <</Root 1 0 R>>
`,
    },
    commands: [['pdf/arrange.mjs', 'a.pdf', '--out', 'b.pdf']],
    // Which groups are hidden is written in the catalog, not on the page. Were only the pages
    // carried over, the list under /OFF would be lost and "Answers" would be seen.
    look: async () => {
      const pdf = await getDocument({ data: new Uint8Array(await bytes('b.pdf')), verbosity: 0 }).promise
      // The key of each group is left out, because object numbers may be others in the new file.
      // Name and visibility must stay.
      return [...(await pdf.getOptionalContentConfig())].map(([, { name, visible }]) => [name, visible])
    },
    expected: [
      ['Questions', true],
      ['Answers', false],
    ],
  },
  {
    name: 'a PDF file keeps all its pages whose list of objects begins with 1 in place of 0',
    files: {
      'a.pdf': `%PDF-1.4
1 0 obj <</Type/Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type/Pages /Kids [3 0 R 4 0 R] /Count 2>> endobj
3 0 obj <</Type/Page /Parent 2 0 R /MediaBox [0 0 9 9]>> endobj
4 0 obj <</Type/Page /Parent 2 0 R /MediaBox [0 0 9 9]>> endobj
xref
1 5
0000000000 65535 f
0000000009 00000 n
0000000055 00000 n
0000000115 00000 n
0000000179 00000 n
trailer <</Root 1 0 R>>
startxref
243
%%EOF
`,
    },
    commands: [['pdf/arrange.mjs', 'a.pdf', '--out', 'b.pdf']],
    // The list says that it starts with object 1, but its first entry is the free one that belongs
    // to 0. Taken at its word, offset 9, where object 1 lies, would be that of object 2, and each
    // object would be mistaken for its neighbour. The pages have no text, so pdfText gives two
    // empty strings, and their number is what counts.
    look: async () => (await pdfText('b.pdf')).length,
    expected: 2,
  },
  {
    name: 'bookmarks and attached files stay with their pages',
    files: {
      'a.pdf': `%PDF-1.5
1 0 obj <</Type/Catalog /Pages 2 0 R /Outlines 5 0 R /Names <</EmbeddedFiles <</Names [(a.xml) 9 0 R]>> /Dests <</Names [(two) [4 0 R /Fit]]>> >> >> endobj
2 0 obj <</Type/Pages /Kids [3 0 R 4 0 R] /Count 2>> endobj
3 0 obj <</Type/Page /Parent 2 0 R /MediaBox [0 0 9 9]>> endobj
4 0 obj <</Type/Page /Parent 2 0 R /MediaBox [0 0 9 9]>> endobj
5 0 obj <</First 6 0 R /Last 8 0 R>> endobj
6 0 obj <</Title (Chapter) /Parent 5 0 R /Dest [3 0 R /Fit] /First 7 0 R /Last 7 0 R /Count 1 /Next 8 0 R>> endobj
7 0 obj <</Title (Part) /Parent 6 0 R /A <</S/GoTo /D (two)>> >> endobj
8 0 obj <</Title (Gone) /Parent 5 0 R /Prev 6 0 R /Dest [3 0 R /Fit]>> endobj
9 0 obj <</Type/Filespec /F (a.xml) /EF <</F 10 0 R>> >> endobj
10 0 obj <</Type/EmbeddedFile /Length 4>> stream
<a/>
endstream endobj
trailer <</Root 1 0 R /Info <</Title (Report)>> >>
`,
    },
    commands: [
      ['pdf/arrange.mjs', 'a.pdf', '2', '--turn', '90', '--out', 'b.pdf'],
      ['pdf/arrange.mjs', 'b.pdf', 'a.pdf', '--out', 'c.pdf'],
    ],
    // b.pdf has only the second page. "Gone" leads to the first and is dropped. "Chapter" leads
    // there too, but stays for the sake of "Part" below it, and now leads where that does, to
    // index 0. In c.pdf the page of b.pdf comes first, so the marks of a.pdf lead to 1 and 2 in
    // place of 0 and 1. The second a.xml gets a name of its own, so that neither file replaces the
    // other.
    look: async () => {
      const read = async (name: string) => {
        const pdf = await getDocument({ data: new Uint8Array(await bytes(name)), verbosity: 0 }).promise
        // Each mark becomes its title, the index of its page and then the marks below it, each as
        // a list of its own.
        const list = async (marks: Awaited<ReturnType<typeof pdf.getOutline>> = []): Promise<unknown[]> =>
          Promise.all(
            marks.map(async ({ title, dest, items }) => [
              title,
              await pdf.getPageIndex(dest?.[0] as never),
              ...(await list(items)),
            ]),
          )
        // For a file without attachments pdf.js gives null, which becomes an empty list here.
        return [await list(await pdf.getOutline()), [...((await pdf.getAttachments())?.keys() ?? [])]]
      }
      return [await read('b.pdf'), await read('c.pdf')]
    },
    expected: [
      [[['Chapter', 0, ['Part', 0]]], ['a.xml']],
      [
        [
          ['Chapter', 0, ['Part', 0]],
          ['Chapter', 1, ['Part', 2]],
          ['Gone', 1],
        ],
        ['a.xml', 'a.xml 2'],
      ],
    ],
  },
  {
    name: 'ticks and what was filled in before are drawn as well, where a form leaves that to others',
    files: {
      'form.pdf': FORM.replace('/Fields', '/NeedAppearances true /Fields')
        .replace('/T (name)', '/T (name) /V (Anna) /AP <</N 6 0 R>>')
        .replace('/Yes 6 0 R', '/Yes /null'),
      'values.json': '{ "agree": true }',
    },
    commands: [['pdf/form.mjs', 'form.pdf', 'values.json', '--out', 'a.pdf']],
    // A text field answers with the lines in its drawing, and the tick box, which has none, with
    // whether it has a drawing at all. At the start "Anna" is only a value, since object 6 draws a
    // bare rectangle, and the state Yes has no drawing. values.json does not name the text field,
    // so its old value must be drawn without being set.
    look: async () =>
      (await pdfFields('a.pdf')).map(({ textContent, hasAppearance }) => textContent ?? hasAppearance),
    expected: [['Anna'], true],
  },
  {
    name: 'a short remark does not fill its field in a PDF form with huge letters',
    files: {
      'form.pdf': FORM.replace('/FT/Tx', '/FT/Tx /Ff 4096 /DA (/Helv 0 Tf 0 g)').replace('90 30', '290 190'),
      'small.pdf': FORM.replace('/AcroForm <<', '/AcroForm <</DA (/Helv 8 Tf 0 g) '),
      'values.json': '{ "name": "No milk" }',
    },
    commands: [
      ['pdf/form.mjs', 'form.pdf', 'values.json', '--out', 'a.pdf'],
      ['pdf/form.mjs', 'small.pdf', 'values.json', '--out', 'b.pdf'],
    ],
    // Size 0 in /DA leaves the size to the program. The field in form.pdf is 280 wide and 180
    // high, and letters made to fit that height would be huge, so 12 is expected. In small.pdf the
    // field has no /DA of its own, and the 8 of the whole form holds for it.
    look: async () => {
      const fields = [await pdfFields('a.pdf'), await pdfFields('b.pdf')]
      // The text field comes first on the page, and only its size is looked at.
      return fields.map(([name]) => name?.defaultAppearanceData.fontSize)
    },
    expected: [12, 8],
  },
  {
    name: 'a PDF form is filled in, also one that is locked against other changes',
    files: {
      'form.pdf': FORM,
      'locked.pdf': LOCKED_FORM,
      'values.json': '{ "name": "Li 李", "agree": true }',
      'name.json': '{ "name": "Maria" }',
      'choice.pdf': YES_OR_NO,
      'no.json': '{ "agree": "No" }',
    },
    commands: [
      ['pdf/form.mjs', 'form.pdf', 'values.json', '--out', 'a.pdf', '--fonts', FONTS],
      ['pdf/form.mjs', 'locked.pdf', 'name.json', '--out', 'b.pdf'],
      ['pdf/form.mjs', 'choice.pdf', 'no.json', '--out', 'c.pdf'],
    ],
    // In a.pdf, true becomes "Yes", the name that this form gives to its ticked state, and "Li 李"
    // goes in whole although the field says /MaxLen 0. In b.pdf only the name is given, so the box
    // stays "Off". In c.pdf the two boxes are one field, and each reports the value of that field,
    // "No".
    look: async () => {
      const read = async (name: string) =>
        (await pdfFields(name)).map(({ fieldName, fieldValue }) => [fieldName, fieldValue])
      return [await read('a.pdf'), await read('b.pdf'), await read('c.pdf')]
    },
    expected: [
      [
        ['name', 'Li 李'],
        ['agree', 'Yes'],
      ],
      [
        ['name', 'Maria'],
        ['agree', 'Off'],
      ],
      [
        ['agree', 'No'],
        ['agree', 'No'],
      ],
    ],
  },
])

test('Chinese letters are letters on a machine without a font for them', async () => {
  // Without any font at all, one start in some hundreds of Chromium crashes. DejaVu, which Debian installs with it, has
  // no Chinese letters.
  const latin = '<fontconfig><dir>/usr/share/fonts/truetype/dejavu</dir></fontconfig>'
  await writeFile(join(folder, 'fonts.conf'), latin)
  // Fontconfig reads this file in place of the settings of the system, so no other font of the
  // machine is found.
  const env = { ...process.env, FONTCONFIG_FILE: join(folder, 'fonts.conf') }
  const pictures = []
  // It takes two letters, as one picture alone cannot show whether it holds a letter or the box
  // that stands for a missing one.
  for (const letter of ['季', '李']) {
    await writeFile(join(folder, 'a.html'), `<p style="font: 99px serif">${letter}`)
    const create = ['pdf/create.mjs', 'a.html', '--out', `${letter}.pdf`]
    // Without a font for the letter no PDF may be made in silence. The call has to fail and name
    // the option that helps.
    await expect(use(create, env)).rejects.toMatchObject({
      stderr: expect.stringContaining('--fonts FOLDER'),
    })
    // The same call with the fonts must pass under the same settings, so the letters can only come
    // from the folder that is given.
    await use([...create, '--fonts', FONTS], env)
    await use(['pdf/pages.mjs', `${letter}.pdf`, '--out', '.'], env)
    pictures.push(await bytes(`${letter}-1.png`))
  }
  // Without the font, both letters would be the same empty box.
  expect(pictures[0]?.equals(pictures[1] ?? Buffer.of())).toBe(false)
})

test('a page that is drawn reaches nothing but what it is made of', async () => {
  // Everything that gets out of the page is put down here, web requests by their path and UDP
  // packets as "a call". At the end it must be empty.
  const heard = new Set<string>()
  const service = createServer((request, response) => {
    heard.add(String(request.url))
    response.end()
  }).listen(0, '127.0.0.1')
  // Without an address the socket listens on all of them, as it is called below by an outer
  // address of the machine and not by 127.0.0.1.
  const peer = createSocket('udp4', () => heard.add('a call')).bind(0)
  // This also runs when an expectation fails, so no open server keeps the test process busy.
  onTestFinished(() => {
    service.close()
    peer.close()
  })
  // The system chooses both ports, and they are known only once the sockets listen. Nothing is
  // awaited before this line, so neither event can have passed already.
  await Promise.all([once(service, 'listening'), once(peer, 'listening')])
  const addresses = Object.values(networkInterfaces()).flat()
  const address = addresses.find((each) => each?.family === 'IPv4' && !each.internal)?.address
  // The file lies beside part.js in the folder of the page. The page may load part.js as its
  // script, yet reading .env must end in "refused".
  await writeFile(join(folder, '.env'), 'PASSWORD')
  await writeFile(join(folder, 'part.js'), 'document.body.append("made of this")')
  // A link in the folder leads out of it.
  await writeFile(join(SKILLS, 'other.js'), 'document.body.append("and of another file")')
  // The path of the link is inside the folder, but its target is not. The expected text ends after
  // "made of this", so the target has not run.
  await symlink(join(SKILLS, 'other.js'), join(folder, 'link.js'))
  const { withBrowser } = await import(join(SKILLS, 'pdf/scripts/shared/browser.mjs'))
  const shown = await withBrowser(
    async (page: Record<'showPage' | 'evaluate', (...given: unknown[]) => unknown>) => {
      await page.showPage('<body><script src="part.js"></script><script src="link.js"></script>', folder)
      // The function is handed over as text and runs in the page, where it knows only its three
      // arguments. It first loads a picture from the service. Then it joins two WebRTC ends within
      // the page by hand and gives the caller the address of the UDP socket, which makes a browser
      // send packets there. The second of waiting gives them time to arrive, as a check made too
      // early would find nothing in any case.
      return page.evaluate(
        `async (service, address, port) => {
      const picture = Object.assign(new Image(), { src: service })
      await picture.decode().catch(() => undefined)
      const [caller, called] = [new RTCPeerConnection(), new RTCPeerConnection()]
      caller.createDataChannel('a')
      await caller.setLocalDescription()
      await called.setRemoteDescription(caller.localDescription)
      await called.setLocalDescription()
      await caller.setRemoteDescription(called.localDescription)
      const candidate = 'candidate:1 1 udp 2113937151 ' + address + ' ' + port + ' typ host'
      await caller.addIceCandidate({ candidate, sdpMLineIndex: 0 })
      await new Promise((resolve) => setTimeout(resolve, 1000))
      const file = await fetch('.env').then((answer) => answer.text(), () => 'refused')
      return document.body.textContent + ', ' + file
    }`,
        `http://127.0.0.1:${(service.address() as AddressInfo).port}/picture`,
        address,
        peer.address().port,
      )
    },
  )
  expect([[...heard], shown]).toEqual([[], 'made of this, refused'])
})

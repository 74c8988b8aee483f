/**
 * The skills that come with the application, used as their texts tell an agent to. What they make is read by other
 * programs than their own.
 */
import { execFile } from 'node:child_process'
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { access, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { networkInterfaces, tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { CFB, read, utils } from '@e965/xlsx'
import mammoth from 'mammoth'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { afterAll, afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { copyBuiltInSkill } from '#main/skills/built-in-files.ts'
import { putFolderAside, removeAside } from '#main/skills/put-aside.ts'
import { scan } from '#main/skills/scan.ts'
import { builtInSkills } from '#renderer/locales/en/layout/built-in-skills.ts'
import { builtInSkills as inChinese } from '#renderer/locales/zh/layout/built-in-skills.ts'
import { encodeText } from '#shared/encode-text.ts'
import { makeWorkbook } from '#tests/support/workbook.ts'

const names = await readdir('resources/skills')
/** As they are installed. */
const SKILLS = await mkdtemp(join(tmpdir(), 'built-in skills '))
await Promise.all(names.map((name) => copyBuiltInSkill(name, join(SKILLS, name))))
afterAll(() => rm(SKILLS, { recursive: true, force: true }))

const FONTS = join(process.cwd(), 'node_modules/@fontsource-variable/noto-sans-sc')

let folder: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'skills of 李 '))
})
afterEach(() => rm(folder, { recursive: true, force: true }))

interface Case {
  name: string
  files: Record<string, string | Buffer>
  /** Each as an agent would type it, without the program. */
  commands: string[][]
  look: () => Promise<unknown>
  expected: unknown
}

const bytes = (name: string) => readFile(join(folder, name))
const text = (name: string) => readFile(join(folder, name), 'utf8')
const wordText = async (name: string) =>
  (await mammoth.extractRawText({ buffer: await bytes(name) })).value.split(/\n+/).filter(Boolean)
const wordHtml = async (name: string) => (await mammoth.convertToHtml({ buffer: await bytes(name) })).value
const sheet = async (name: string, place = 0) => {
  const book = read(await bytes(name))
  return utils.sheet_to_json(book.Sheets[book.SheetNames[place] ?? ''] ?? {}, { header: 1, raw: false })
}

async function pdfText(name: string) {
  const pdf = await getDocument({ data: new Uint8Array(await bytes(name)), verbosity: 0 }).promise
  const pages = Array.from({ length: pdf.numPages }, async (_, index) => {
    const { items } = await (await pdf.getPage(index + 1)).getTextContent()
    return items.map((item) => ('str' in item ? item.str : '')).join(' ')
  })
  return (await Promise.all(pages)).map((text) => text.replace(/\s/g, ''))
}
async function pdfFields(name: string) {
  const pdf = await getDocument({ data: new Uint8Array(await bytes(name)), verbosity: 0 }).promise
  return (await pdf.getPage(1)).getAnnotations()
}
/** Where a PNG says how large it is. */
const pictureSize = async (name: string) => {
  const picture = await bytes(name)
  return [picture.readUInt32BE(16), picture.readUInt32BE(20)]
}

const LETTER =
  '# Offer\n\nDear {{name}},\n\nthe price is **{{price}} euros**, due *within 14 days*.\n\n1. Desk\n2. Lamp\n'

/** Without the list of its objects' places, as some programs leave it. */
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
  const box = (number: number, value: string) =>
    `${number} 0 obj <</Type/Annot /Subtype/Widget /Parent 5 0 R /Rect [${number}0 50 ${number}9 59] /AP <</N <</${value} 6 0 R>> >> >> endobj`
  return `5 0 obj <</FT/Btn /T (agree) /Kids [7 0 R 8 0 R]>> endobj\n${box(7, 'Yes')}\n${box(8, 'No')}`
}).replace('/Annots [4 0 R 5 0 R]', '/Annots [7 0 R 8 0 R]')

/** As authorities give them out: anybody may open it, and only fill it in. */
const LOCKED_FORM = FORM.replace(
  '/Root 1 0 R',
  `/Root 1 0 R /ID [<61> <61>] /Encrypt <</Filter/Standard /V 4 /R 4 /Length 128 /P -4 /CF <<>> /StmF/Identity /StrF/Identity /O <${'00'.repeat(32)}> /U <a38e8f09147ec9d9349b40dfb253d499${'00'.repeat(16)}>>>`,
)

const inChinese1995 = (text: string) => Buffer.from(encodeText(text, 'gb18030') ?? [])

/** 244 bytes, of the 255 that systems take. */
const LONG = '关于印发'.repeat(20)

const MAIL = `From: =?utf-8?B?5p2O5Lyf?= <li@example.com>
Subject: =?utf-8?Q?Angebot_f=C3=BCr?= =?utf-8?Q?_Sie?=
Date: Thu, 14 May 2026 10:00:00 +0200
Content-Type: multipart/mixed; boundary="=_x"

--=_x
Content-Type: text/plain; charset=iso-8859-1
Content-Transfer-Encoding: quoted-printable

Gr=FC=DFe =
aus Rom
--=_x
Content-Disposition: attachment; filename*=utf-8''..%2FM%C3%A4rz.txt
Content-Transfer-Encoding: base64

aGVsbG8=
--=_x--
`
const [ALPHABET, LANGUAGE, ALPHABET_OF_HTML] = [0x3ffd0003, 0x3ff10003, 0x3fde0003]

/** As Outlook saves a mail: each field is a file in it. Older ones are in an alphabet that has a number. */
function outlookMail(fields: Record<string, string | Buffer>, numbers: [number, number][] = []): Buffer {
  const store = CFB.utils.cfb_new()
  for (const [id, text] of Object.entries(fields)) {
    const isOld = typeof text !== 'string'
    const content = isOld ? text : Buffer.from(text, 'utf16le')
    CFB.utils.cfb_add(store, `/__substg1.0_${id}${isOld ? '001E' : '001F'}`, content)
  }
  const fixed = Buffer.alloc(32 + numbers.length * 16)
  for (const [index, [id, value]] of numbers.entries()) {
    fixed.writeUInt32LE(id, 32 + index * 16)
    fixed.writeUInt32LE(value, 40 + index * 16)
  }
  CFB.utils.cfb_add(store, '/__properties_version1.0', fixed)
  return Buffer.from(CFB.write(store, { type: 'buffer' }) as Uint8Array)
}

/** As Word writes what this application never does: a line in two parts, a field that says what to type there, a round bullet. */
function wordForm(): Buffer {
  const space = 'http://schemas.openxmlformats.org'
  const parts = {
    '[Content_Types].xml': `<Types xmlns="${space}/package/2006/content-types"><Override PartName="/word/document.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`,
    '_rels/.rels': `<Relationships xmlns="${space}/package/2006/relationships"><Relationship Id="a" Type="${space}/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
    'word/document.xml': `<w:document xmlns:w="${space}/wordprocessingml/2006/main"><w:body><w:p><w:r><w:t>Left</w:t><w:ptab/><w:t>Right</w:t></w:r></w:p><w:p><w:sdt><w:sdtPr><w:showingPlcHdr/></w:sdtPr><w:sdtContent><w:r><w:rPr><w:rStyle w:val="PlaceholderText"/></w:rPr><w:t>Type here</w:t></w:r></w:sdtContent></w:sdt></w:p></w:body></w:document>`,
    'word/numbering.xml': `<w:numbering xmlns:w="${space}/wordprocessingml/2006/main"><w:lvl><w:numFmt w:val="bullet"/><w:lvlText w:val="o"/></w:lvl><w:lvl><w:numFmt w:val="decimal"/><w:lvlText w:val="Clause %1"/></w:lvl></w:numbering>`,
  }
  return packOffice(parts)
}

/** A box and a list, as Word wrote them into forms before 2007. */
const OLD_FORM = wordFile(
  [
    '<w:checkBox><w:default w:val="0"/></w:checkBox>',
    '<w:ddList><w:listEntry w:val="Choose"/><w:listEntry w:val="Club"/></w:ddList>',
  ]
    .map(
      (data) =>
        `<w:p><w:r><w:t>I am </w:t><w:fldChar w:fldCharType="begin"><w:ffData>${data}</w:ffData></w:fldChar><w:fldChar w:fldCharType="end"/></w:r></w:p>`,
    )
    .join(''),
)

/** A table whose first cell goes over two rows. */
const JOINED = wordFile(
  `<w:tbl>${[
    ['<w:vMerge w:val="restart"/>', 'Plan', 'Ann'],
    ['<w:vMerge/>', '', 'Bob'],
  ]
    .map(
      ([merge, topic, name]) =>
        `<w:tr><w:tc><w:tcPr>${merge}</w:tcPr><w:p><w:r><w:t>${topic}</w:t></w:r></w:p></w:tc><w:tc><w:p><w:r><w:t>${name}</w:t></w:r></w:p></w:tc></w:tr>`,
    )
    .join('')}</w:tbl>`,
)

/** A line whose letters from the right have a size of their own, as Word writes it. */
const ARABIC = wordFile(
  '<w:p><w:pPr><w:bidi/></w:pPr><w:r><w:rPr><w:b/><w:sz w:val="20"/><w:szCs w:val="32"/><w:rtl/></w:rPr><w:t>هاتف 050</w:t></w:r></w:p>',
)

/** A diagram, and the drawing of itself that it keeps. */
const DIAGRAM = officeFile('ppt/presentation.xml', {
  'ppt/presentation.xml': '<p:presentation xmlns:p="p"/>',
  'ppt/diagrams/data1.xml':
    '<d:pt xmlns:d="d" xmlns:a="a"><d:t><a:p><a:r><a:t>Plan</a:t></a:r></a:p></d:t></d:pt>',
  'ppt/diagrams/drawing1.xml':
    '<d:sp xmlns:d="d" xmlns:a="a"><d:txBody><a:p><a:r><a:t>Plan</a:t></a:r></a:p></d:txBody></d:sp>',
})

/** As Word writes a text box: once for itself, and once for its versions from before 2010. */
const TEXT_BOX = wordFile(
  `<w:p><w:r><mc:AlternateContent>${['Choice', 'Fallback']
    .map(
      (kind) =>
        `<mc:${kind}><w:txbxContent><w:p><w:r><w:t>Sale</w:t></w:r></w:p></w:txbxContent></mc:${kind}>`,
    )
    .join('')}</mc:AlternateContent></w:r></w:p>`,
)

/** A Word document with this in it. */
function wordFile(body: string): Buffer {
  const main = `<w:document xmlns:w="w" xmlns:mc="mc"><w:body>${body}</w:body></w:document>`
  return officeFile('word/document.xml', { 'word/document.xml': main })
}

function officeFile(main: string, parts: Record<string, string>): Buffer {
  const relation = `<Relationship Id="a" Type="x/officeDocument" Target="${main}"/>`
  const frame = {
    '[Content_Types].xml': '<Types/>',
    '_rels/.rels': `<Relationships>${relation}</Relationships>`,
  }
  return packOffice({ ...frame, ...parts })
}

function packOffice(parts: Record<string, string>): Buffer {
  const archive = CFB.utils.cfb_new()
  for (const [name, text] of Object.entries(parts)) CFB.utils.cfb_add(archive, `/${name}`, Buffer.from(text))
  return Buffer.from(CFB.write(archive, { type: 'buffer', fileType: 'zip' }) as Uint8Array)
}

const officePart = async (name: string, part: string) => {
  const found = CFB.find(CFB.read(await bytes(name), { type: 'buffer' }), part)
  return Buffer.from(found?.content ?? []).toString()
}

async function partsWith(name: string, words: string) {
  const parts: { name: string; content?: Uint8Array }[] = CFB.read(await bytes(name), {
    type: 'buffer',
  }).FileIndex
  return parts.filter(({ content }) => Buffer.from(content ?? []).includes(words)).map((part) => part.name)
}

/** Filled in, with words that are read from the right: as the page shows them, letter by letter from the left. */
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

const HOURS = {
  name: 'Hours',
  columns: [
    'Day',
    { title: 'From', format: 'time' },
    { title: 'To', format: 'time' },
    { title: 'Hours', formula: '=(C{row}-B{row})*24', total: 'sum' },
  ],
  rows: [
    ['Mon', '08:30', '17:15'],
    ['Tue', '9:00', '12:30'],
  ],
}

const CASES: Case[] = [
  {
    name: 'a PDF form is read with what was filled in, and Hebrew from the right',
    files: { 'form.pdf': FILLED_IN },
    commands: [['pdf/read.mjs', 'form.pdf', '--out', 'text.txt']],
    look: () => text('text.txt'),
    expected: expect.stringMatching(/שלום\s+N\s+Maria/),
  },
  {
    name: 'times are counted, and a new row stands above the total, whatever remarks are below it',
    files: {
      'hours.json': JSON.stringify({ sheets: [HOURS] }),
      'more.json':
        '{ "cells": { "Hours": { "A6": "Without lunch" } }, "append": { "Hours": [["Wed", "08:00", "10:00"]] } }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'hours.json', '--out', 'a.xlsx'],
      ['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx'],
    ],
    look: () => sheet('b.xlsx'),
    expected: [
      ['Day', 'From', 'To', 'Hours'],
      ['Mon', '08:30', '17:15', '8.75'],
      ['Tue', '09:00', '12:30', '3.5'],
      ['Wed', '08:00', '10:00', '2'],
      ['Total', undefined, undefined, '14.25'],
      [],
      ['Without lunch'],
    ],
  },
  {
    name: 'hours that are added up go beyond a day',
    files: {
      'a.json':
        '{ "sheets": [{ "name": "A", "columns": ["Week", { "title": "Work", "format": "time", "total": "sum" }], "rows": [[1, "20:00"], [2, "21:30"]] }] }',
    },
    commands: [['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx']],
    look: async () => [(await sheet('a.xlsx')).at(-1), await use(['spreadsheets/read.mjs', 'a.xlsx'])],
    expected: [['Total', '41:30'], expect.stringContaining('| Total | 41:30:00 |')],
  },
  {
    name: 'a share below a table is that of the sums, an average has its own row, and a new row is in both',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: '销售',
            columns: [
              '月份',
              { title: '收入', total: 'sum' },
              { title: '成本', total: 'sum' },
              { title: '成本率', format: 'percent', formula: '=C{row}/B{row}', total: 'formula' },
              { title: '订单', format: 'integer', total: 'average' },
            ],
            rows: [
              ['一月', 100, 50, null, 1],
              ['二月', 300, 30, null, 2],
            ],
          },
        ],
      }),
      'more.json': '{ "append": { "销售": [["三月", 400, 0, null, 9]] } }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx'],
    ],
    look: async () => [
      (await sheet('a.xlsx')).slice(3),
      (await sheet('b.xlsx')).slice(3),
      (await use(['spreadsheets/read.mjs', 'b.xlsx', '--formulas'])).match(/=[A-Z]+\(.*?\)/g),
    ],
    expected: [
      [
        ['合计', '400', '80', '20.0%'],
        ['平均', undefined, undefined, undefined, '1.50'],
      ],
      [
        ['三月', '400', '0', '0.0%', '9'],
        ['合计', '800', '80', '10.0%'],
        ['平均', undefined, undefined, undefined, '4.00'],
      ],
      // Whoever moves one of them, or a row beside it, finds the same sum.
      ['=SUM(B2:B4)', '=SUM(C2:C4)', '=AVERAGE(E2:E4)'],
    ],
  },
  {
    name: 'a row that is added to a table is in its total, and in no sum of another row',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: 'A',
            columns: ['', '', { title: 'Both', formula: '=SUM(A{row}:B{row})', total: 'sum' }],
            rows: [[1, 2]],
          },
        ],
      }),
      'more.json': '{ "append": { "A": [[10, 20]] } }',
      'first.json': '{ "append": { "A": { "after": 1, "rows": [[100, 200]] } } }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx'],
      ['spreadsheets/edit.mjs', 'b.xlsx', 'first.json', '--out', 'c.xlsx'],
    ],
    look: async () => (await sheet('c.xlsx')).slice(1),
    expected: [
      ['100', '200', '300'],
      ['1', '2', '3'],
      ['10', '20', '30'],
      ['Total', undefined, '333'],
    ],
  },
  {
    name: 'a new row belongs to the sums of its workbook, and to no row beside it',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: 'A',
            columns: ['', 'Price', { title: 'So far', formula: '=SUM(B$2:B{row})' }, 'Share'],
            rows: [
              ['Desk', 100, null, '=B2/SUM($B$2:$B$3)'],
              ['Lamp', 20, null, '=B3/SUM($B$2:$B$3)'],
              ['Net', '=SUM(B2:B3)', ''],
              ['VAT', '=B4*C5', 0.5],
              ['Total', '=B4+B5', ''],
            ],
          },
          {
            name: 'B',
            rows: [
              ['a', 1, '=SUM(B1:B2)'],
              ['b', 2, '=SUM(B2:B3)'],
              ['c', 3, '=B2+B3'],
              [],
              ['Sum', '=B1+B2+B3'],
            ],
          },
          {
            name: 'C',
            rows: [
              ['a', 1],
              ['c', 4],
              ['=SUM(B1:B2)', '=COUNTIF(A!A2:A3,"*")'],
            ],
          },
          { name: 'D', rows: [['Ann'], ['Bob'], ['Fee', 5], ['=COUNTA(A1:A2)']] },
          {
            name: 'E',
            rows: [
              ['a', 1],
              ['b', 2, '=SUM(B1:B1)'],
              ['c', 3, '=SUM(B2:B2)'],
            ],
          },
        ],
      }),
      'more.json':
        '{ "append": { "A": [["Shelf", 80]], "B": [["d", 4]], "C": { "after": 1, "rows": [["b", 2]] }, "D": { "after": 2, "rows": [["Cem"]] }, "E": [["d", 4]] } }',
    },
    commands: [['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx']],
    look: async () => [
      await use(['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx']),
      await sheet('b.xlsx'),
      await sheet('b.xlsx', 1),
      await sheet('b.xlsx', 2),
    ],
    expected: [
      expect.stringContaining(
        'A: row 4, below "Lamp". Counted in D2, D3, B5, C!B3\nAdded: B: row 4, below "c". Counted in B6\nAdded: C: row 2, below "a"\nAdded: D: row 3, below "Bob". Counted in A5\nAdded: E: row 4, below "c"\n',
      ),
      [
        [undefined, 'Price', 'So far', 'Share'],
        ['Desk', '100', '100', '0.5'],
        ['Lamp', '20', '120', '0.1'],
        ['Shelf', '80', '200', '0.4'],
        ['Net', '200'],
        ['VAT', '100', '0.5'],
        ['Total', '300'],
      ],
      [['a', '1', '3'], ['b', '2', '5'], ['c', '3', '5'], ['d', '4', '7'], [], ['Sum', '10']],
      [
        ['a', '1'],
        ['b', '2'],
        ['c', '4'],
        ['7', '3'],
      ],
    ],
  },
  {
    name: 'a new row of a form stands above those that are still free',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: 'A',
            columns: ['', 'Count', { title: 'Sum', formula: '=IF(B{row}="","",B{row}*2)', total: 'sum' }],
            rows: [['Desk', 1], [], []],
          },
          {
            name: 'B',
            columns: ['', 'Count', { title: 'Sum', formula: '=B{row}*2', total: 'sum' }],
            rows: [[], []],
          },
        ],
      }),
      'more.json': '{ "append": { "A": [["Lamp", 3]], "B": [["Lamp", 3]] } }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx'],
    ],
    look: async () => [(await sheet('b.xlsx')).slice(1), (await sheet('b.xlsx', 1)).slice(1)],
    expected: [
      [
        ['Desk', '1', '2'],
        ['Lamp', '3', '6'],
        [undefined, undefined, ''],
        [undefined, undefined, ''],
        ['Total', undefined, '8'],
      ],
      [
        ['Lamp', '3', '6'],
        [undefined, undefined, '0'],
        [undefined, undefined, '0'],
        ['Total', undefined, '6'],
      ],
    ],
  },
  {
    name: 'amounts that are given as texts are counted, codes stay as they are, and what is in doubt is named',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: 'A',
            columns: ['Code', { title: 'Price', format: 'money', total: 'sum' }, 'Count', 'Place'],
            rows: [
              ['0815', '1.250,00 €', 5, 1],
              ['4711', '12.5', '7', '1.10'],
              ['4712', '$5', '2.000', '1E5'],
            ],
          },
        ],
      }),
      'more.json':
        '{ "cells": { "A": { "C2": "6" } }, "append": { "A": [["4713", "7,5", "8"], ["0816", 1, "+49 170"]] } }',
    },
    commands: [],
    look: async () => [
      await use(['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx']),
      await use(['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx']),
      read(await bytes('b.xlsx')).Sheets.A,
    ],
    expected: [
      expect.stringMatching(
        /numbers: A!B2 "1.250,00 €", A!B3 "12.5", A!C3 "7"\n.*: A!D3 "1.10", A!B4 "\$5", A!C4 "2.000"\n$/,
      ),
      expect.stringMatching(/numbers: A!C2 "6", A!B5 "7,5"\n$/),
      expect.objectContaining({
        A2: expect.objectContaining({ v: '0815' }),
        A3: expect.objectContaining({ v: '4711' }),
        B7: expect.objectContaining({ v: 1271 }),
        C2: expect.objectContaining({ v: 6 }),
        D3: expect.objectContaining({ v: '1.10' }),
        D4: expect.objectContaining({ v: '1E5' }),
      }),
    ],
  },
  {
    name: 'merged cells hide no new row',
    files: { 'a.xlsx': await makeWorkbook(), 'more.json': '{ "append": { "Sales": [["Rome", 5]] } }' },
    commands: [['spreadsheets/edit.mjs', 'a.xlsx', 'more.json', '--out', 'b.xlsx']],
    look: async () => [
      (await officePart('b.xlsx', '/xl/worksheets/sheet1.xml')).match(/(?<=mergeCell ref=")[^"]*/g),
      (await sheet('b.xlsx')).slice(-2),
    ],
    expected: [
      ['A3:A4', 'D4:E6'],
      [
        ['Rome', '5.00', '10'],
        [undefined, '2', '2579'],
      ],
    ],
  },
  {
    name: 'what a point means in numbers, the rest of their table tells',
    files: {
      'a.csv': 'Monat;Umsatz\nJan;1.250,00\nFeb;980\nMrz;2.000\n',
      'b.csv': 'a;b\nx;2.000\n',
      'c.csv': 'sep=;\nPreise 2026;;\n;;\nTag;Ware;Preis\n3.1.2026;Stuhl;1.250,00 €\n',
      'd.csv': 'Name,\nx,1.659\n',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.csv', '--out', 'a.xlsx'],
      ['spreadsheets/create.mjs', 'b.csv', '--out', 'b.xlsx'],
      ['spreadsheets/create.mjs', 'c.csv', '--out', 'c.xlsx'],
      ['spreadsheets/create.mjs', 'd.csv', '--out', 'd.xlsx'],
    ],
    look: async () => (await Promise.all(['a', 'b', 'c', 'd'].map((name) => sheet(`${name}.xlsx`)))).flat(),
    expected: [
      ['Monat', 'Umsatz'],
      ['Jan', '1250'],
      ['Feb', '980'],
      ['Mrz', '2000'],
      ['a', 'b'],
      ['x', '2.000'],
      ['Preise 2026'],
      ['Tag', 'Ware', 'Preis'],
      ['03.01.2026', 'Stuhl', '1,250.00 €'],
      ['Name'],
      ['x', '1.659'],
    ],
  },
  {
    name: 'a text becomes a Word document with its headings, lists, tables and links',
    files: {
      'a.md':
        '# Report\n\nMs Lee\\\nRome\\\n\nSee\n[this](https://example.com).\n\n## Costs\n\n- one\n  - two\n\n|a|b|\n|-|-:|\n|1|2|\n',
    },
    commands: [['word-documents/create.mjs', 'a.md', '--out', 'a.docx', '--contents']],
    look: () => wordHtml('a.docx'),
    expected: expect.stringMatching(
      /^<p>Report<\/p>.*<a href="#(_Toc\d+)">Costs<\/a>.*<p>Ms Lee<br \/>Rome<\/p>.*<a href="https:\/\/example.com">this<\/a>.*<h1><a id="\1"><\/a>Costs<\/h1><ul><li>one<ul><li>two<\/li><\/ul><\/li><\/ul><table>.*<strong>a<\/strong>/,
    ),
  },
  {
    name: 'a Word document has the direction and the language of its text',
    files: {
      'ar.md': 'رقم 2027-003، ISO 9001.\n\nHansen GmbH\n\n|البند|السعر|\n|-|-:|\n|رف|640 €|\n',
      'de.md': 'Guten Tag',
      'ar.json': '{ "document 1": "مساء الخير" }',
    },
    commands: [
      ['word-documents/create.mjs', 'ar.md', '--language', 'ar', '--out', 'ar.docx'],
      ['word-documents/create.mjs', 'de.md', '--language', 'de', '--out', 'de.docx'],
      [
        'translate-documents/shared/texts.mjs',
        'apply',
        'de.docx',
        'ar.json',
        '--language',
        'ar',
        '--out',
        'b.docx',
      ],
    ],
    look: async () => {
      const read = async (name: string) => {
        const paragraphs = (await officePart(name, '/word/document.xml')).match(
          /<w:bidiVisual|<w:p[ >].*?<\/w:p>/g,
        )
        const marks = /(?<=<w:)(?:bidiVisual|bidi|rtl|jc w:val="\w+|lang [^/]+)|(?<=>)[^<]+/g
        return paragraphs?.map((each) => each.match(marks)?.join(' ').replaceAll('"', ''))
      }
      return [await read('ar.docx'), await read('de.docx'), await read('b.docx')]
    },
    expected: [
      [
        // The sign in front of the number keeps its parts in their order.
        'bidi rtl lang w:bidi=ar-EG رقم  lang w:bidi=ar-EG \u200e2027-003 rtl lang w:bidi=ar-EG ،  lang w:bidi=ar-EG ISO 9001 rtl lang w:bidi=ar-EG .',
        'jc w:val=right lang w:bidi=ar-EG Hansen GmbH',
        'bidiVisual',
        'bidi jc w:val=left rtl lang w:bidi=ar-EG البند',
        'bidi jc w:val=left rtl lang w:bidi=ar-EG السعر',
        'bidi jc w:val=left rtl lang w:bidi=ar-EG رف',
        'bidi jc w:val=left lang w:bidi=ar-EG 640 rtl lang w:bidi=ar-EG \u00a0€',
        // Below the table.
        'bidi',
      ],
      ['lang w:val=de-DE Guten Tag'],
      ['bidi rtl lang w:val=de-DE w:bidi=ar-EG مساء الخير'],
    ],
  },
  {
    name: 'a form is read from its side, whatever names are filled in',
    files: {
      'a.md': '# Visa\n\nName: {{name}}\n\n|Name|Age|\n|-|-|\n|{{name}}|30|\n',
      'new.json': '{ "{{name}}": "محمد علي حسن" }',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/shared/texts.mjs', 'replace', 'a.docx', 'new.json', '--out', 'b.docx'],
    ],
    look: async () =>
      (await officePart('b.docx', '/word/document.xml')).match(/<w:bidi\w*|[^<>]+(?=<\/w:t>)/g),
    expected: ['Visa', 'Name: محمد علي حسن', 'Name', 'Age', '<w:bidi', 'محمد علي حسن', '30'],
  },
  {
    name: 'an Arabic text keeps its size when a word of it changes',
    files: { 'a.docx': ARABIC, 'new.json': '{ "050": "+966 50" }' },
    commands: [['word-documents/shared/texts.mjs', 'replace', 'a.docx', 'new.json', '--out', 'b.docx']],
    look: async () =>
      (await officePart('b.docx', '/word/document.xml')).match(/(?<=<w:rPr>).*?(?=<\/w:rPr>)/g),
    expected: ['<w:sz w:val="32"/><w:szCs w:val="32"/><w:rtl/>', '<w:sz w:val="32"/><w:szCs w:val="32"/>'],
  },
  {
    name: 'slides have the direction and the language of their text, also once they are translated',
    files: {
      'a.md': '## Prices\n\n|Item|Price|\n|-|-|\n|Desk|9|\n',
      'ar.json':
        '{ "slides/slide1 1": "الأسعار", "slides/slide1 2": "البند", "slides/slide1 3": "السعر", "slides/slide1 4": "مكتب" }',
      'both.md': '## Words of the contract\n\n|بائع|Seller|\n|-|-|\n|سعر|Price|\n',
      'b.md': '## الأسعار\n\n|البند|السعر|\n|-|-|\n|مكتب|9|\n',
    },
    commands: [
      ['presentations/create.mjs', 'a.md', '--language', 'en-GB', '--out', 'en.pptx'],
      ['presentations/create.mjs', 'b.md', '--language', 'ar', '--out', 'ar.pptx'],
      ['presentations/create.mjs', 'both.md', '--language', 'en', '--out', 'both.pptx'],
      [
        'presentations/shared/texts.mjs',
        'apply',
        'en.pptx',
        'ar.json',
        '--language',
        'ar',
        '--out',
        'b.pptx',
      ],
    ],
    look: async () => {
      const marks = /(?<= )(?:rtl|algn|lang)="[^"]*"|(?<=<a:t>)[^<]+/g
      const read = async (name: string) =>
        (await officePart(name, '/ppt/slides/slide1.xml')).match(marks)?.join(' ').replaceAll('"', '')
      return [
        await read('en.pptx'),
        await read('ar.pptx'),
        await read('b.pptx'),
        (await use(['presentations/read.mjs', 'ar.pptx'])).match(/.*مكتب.*/)?.[0],
        (await use(['presentations/read.mjs', 'both.pptx'])).match(/.*سعر.*/)?.[0],
      ]
    },
    expected: [
      'lang=en-GB Prices algn=l lang=en-GB Item algn=l lang=en-GB Price algn=l lang=en-GB Desk algn=l lang=en-GB 9 lang=en-GB 1',
      'rtl=1 algn=r lang=ar-EG الأسعار algn=r rtl=1 lang=ar-EG السعر algn=r rtl=1 lang=ar-EG البند algn=r rtl=1 lang=ar-EG 9 algn=r rtl=1 lang=ar-EG مكتب rtl=1 algn=r lang=ar-EG 1',
      'rtl=1 algn=r lang=ar-EG الأسعار algn=r rtl=1 lang=ar-EG السعر algn=r rtl=1 lang=ar-EG البند algn=r rtl=1 lang=en-GB 9 algn=r rtl=1 lang=ar-EG مكتب rtl=1 algn=r lang=en-GB 1',
      '| مكتب | 9 |',
      '| سعر | Price |',
    ],
  },
  {
    name: 'the table of an Arabic text begins at the right in a PDF file',
    // Most words are names of products.
    files: { 'a.md': '|البند|السعر|\n|-|-|\n|Desk|640|\n|Lamp Nova|90|\n' },
    commands: [['pdf/create.mjs', 'a.md', '--language', 'ar', '--out', 'a.pdf', '--no-page-numbers']],
    look: async () => {
      const pdf = await getDocument({ data: new Uint8Array(await bytes('a.pdf')), verbosity: 0 }).promise
      const { items } = await (await pdf.getPage(1)).getTextContent()
      const found = items.flatMap((item) => ('str' in item ? [[item.str, item.transform[4]] as const] : []))
      const { Desk = 0, 640: price = 0 } = Object.fromEntries<number>(found)
      return [Desk > price, (await pdf.getMetadata()).info]
    },
    expected: [true, expect.objectContaining({ Language: 'ar-EG' })],
  },
  {
    name: 'each chapter has its own footnotes, and what a template says stays with it',
    files: {
      'old.md':
        '# Old\n\nFor Miller[^1], [who](https://example.com/Miller)\n\n[^1]: [Miller](https://x.com/Miller)',
      'notes.json': '[{ "text": "For Miller", "comment": "Miller" }]',
      'a.md':
        '# A\n\nOne[^1]\n\n[^1]: See\n[this](https://example.com/a).\n\n    More.\n# B\n\nTwo[^1]\n\n[^1]: Second.\n- three\n\n[^2]: Named nowhere.\n\n```\n[^1]: code\n```\n',
    },
    commands: [
      ['word-documents/create.mjs', 'old.md', '--out', 'old.docx'],
      ['word-documents/review.mjs', 'old.docx', 'notes.json', '--out', 'reviewed.docx'],
      ['word-documents/create.mjs', 'a.md', '--template', 'reviewed.docx', '--out', 'a.docx'],
      ['word-documents/read.mjs', 'a.docx', '--out', 'read.md'],
    ],
    look: async () => [
      await text('read.md'),
      // The order counts for some programs.
      (await officePart('a.docx', 'footnotes.xml')).replace(/<[^>]+>/g, ''),
      await partsWith('a.docx', 'Miller'),
    ],
    expected: [
      '# A\n\nOne[^1]\n\n# B\n\nTwo[^2]\n\n- three\n\n[^2]: Named nowhere.\n\n```\n[^1]: code\n```\n\n[^1]: See [this](https://example.com/a). More.\n[^2]: Second.\n',
      expect.stringMatching(/^\s*See this\.More\. Second\.$/),
      [],
    ],
  },
  {
    name: 'a footnote has its link also in a template whose own have none',
    files: {
      'old.docx': officeFile('word/document.xml', {
        'word/_rels/document.xml.rels':
          '<Relationships><Relationship Id="a" Type="x/footnotes" Target="footnotes.xml"/></Relationships>',
        'word/document.xml': '<w:document xmlns:w="w"><w:body/></w:document>',
        'word/footnotes.xml':
          '<w:footnotes xmlns:w="w"><w:footnote w:id="0" w:type="separator"/></w:footnotes>',
      }),
      'a.md': 'One[^1]\n\n[^1]: https://example.com',
    },
    commands: [['word-documents/create.mjs', 'a.md', '--template', 'old.docx', '--out', 'a.docx']],
    look: () => officePart('a.docx', '/word/footnotes.xml'),
    // No program opens a file with a name that nothing explains.
    expected: expect.stringMatching(/ xmlns:r=.*<w:hyperlink r:id=/),
  },
  {
    name: 'a form is filled in, also where its looks change within a word, and reviewed with tracked changes',
    files: {
      'a.md': LETTER,
      'new.json': '{ "{{name}}": "Ms Lee & Sons", "is {{price}}": "is 1,200" }',
      'notes.json': '[{ "text": "within 14 days", "change": "within 30 days", "comment": "Too short" }]',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'form.docx'],
      ['word-documents/shared/texts.mjs', 'replace', 'form.docx', 'new.json', '--out', 'filled.docx'],
      ['word-documents/review.mjs', 'filled.docx', 'notes.json', '--out', 'reviewed.docx'],
      ['word-documents/read.mjs', 'reviewed.docx', '--changes', '--out', 'read.md'],
      ['word-documents/clean.mjs', 'reviewed.docx', '--out', 'final.docx'],
      ['word-documents/clean.mjs', 'reviewed.docx', '--reject', '--out', 'as before.docx'],
    ],
    look: async () => [
      await wordText('final.docx'),
      (await wordText('as before.docx'))[2],
      await text('read.md'),
    ],
    expected: [
      ['Offer', 'Dear Ms Lee & Sons,', 'the price is 1,200 euros, due within 30 days.', 'Desk', 'Lamp'],
      'the price is 1,200 euros, due within 14 days.',
      expect.stringContaining('{-*within 14 days*-}{+*within 30 days*+}[^1]'),
    ],
  },
  {
    name: 'words and numbers are found whole, unless their parts are asked for',
    files: {
      'a.md':
        'Pallet: (100 €), crane: 1.100 €, 1 100 € or 1’**100 €**. The mail and its e-mail. Mr Hill, Ms Hillman. 共100 €。北京市。',
      'new.json': '{ "100 €": "120 €", "mail": "post", "Hill": "Dale", "北京": "上海" }',
      'parts.json': '{ "Hill": "Dale" }',
      'wrong.json': '[{ "text": "00 €", "change": "1 €" }]',
      'notes.json': '[{ "text": "100 €", "occurrence": 2, "change": "1 €" }]',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/review.mjs', 'a.docx', 'notes.json', '--out', 'reviewed.docx'],
    ],
    look: async () => {
      const replace = ['word-documents/shared/texts.mjs', 'replace']
      return [
        (await use([...replace, 'a.docx', 'new.json', '--out', 'b.docx'])).split('\n').slice(1, -1),
        await wordText('b.docx'),
        await use([...replace, 'b.docx', 'parts.json', '--parts', '--out', 'c.docx']),
        await use(['word-documents/review.mjs', 'a.docx', 'wrong.json', '--out', 'd.docx']).catch(
          ({ stderr }) => stderr,
        ),
        await use(['word-documents/read.mjs', 'reviewed.docx', '--changes']),
      ]
    },
    expected: [
      [
        '"100 €" → "120 €", places: 2',
        '- Pallet: ([100 €]), crane: 1.100 €, 1 100 € or…',
        '- …Mr Hill, Ms Hillman. 共[100 €]。北京市。',
        '"mail" → "post", places: 1',
        '- …€, 1 100 € or 1’100 €. The [mail] and its e-mail. Mr Hill, Ms…',
        '"Hill" → "Dale", places: 1',
        '- …The mail and its e-mail. Mr [Hill], Ms Hillman. 共100 €。北京市。',
        '"北京" → "上海", places: 1',
        '- …Mr Hill, Ms Hillman. 共100 €。[北京]市。',
        'Left as they were: "1.100 €", "1 100 €", "1’100 €", "e-mail", "Hillman". If you mean them, too, name them whole, or add --parts.',
      ],
      [
        'Pallet: (120 €), crane: 1.100 €, 1 100 € or 1’100 €. The post and its e-mail. Mr Dale, Ms Hillman. 共120 €。上海市。',
      ],
      expect.stringContaining('[Hill]man'),
      expect.stringContaining('"00 €" was not found, only as a part of "100 €"'),
      expect.stringContaining('共{-100 €-}{+1 €+}。'),
    ],
  },
  {
    name: 'boxes and lists of older forms are filled in, also of templates',
    files: {
      'a.dotx': OLD_FORM,
      'new.json': '{ "document 1": ["I am ", "☒"], "document 2": ["I am ", "Club"] }',
      'wrong.json': '{ "document 2": ["I am ", "Firm"] }',
    },
    commands: [
      ['word-documents/shared/texts.mjs', 'list', 'a.dotx', '--out', 'texts.json'],
      ['word-documents/shared/texts.mjs', 'apply', 'a.dotx', 'new.json', '--out', 'b.docx'],
    ],
    look: async () => [
      JSON.parse(await text('texts.json')),
      await use(['word-documents/read.mjs', 'b.docx']),
      await use([
        'word-documents/shared/texts.mjs',
        'apply',
        'a.dotx',
        'wrong.json',
        '--out',
        'c.docx',
      ]).catch(({ stderr }) => stderr),
    ],
    expected: [
      { 'document 1': ['I am ', '☐'], 'document 2': ['I am ', 'Choose'] },
      'I am ☒\n\nI am Club\n',
      expect.stringContaining('"Firm" cannot be chosen here, only "Choose", "Club"'),
    ],
  },
  {
    name: 'a table of a form gets more rows in the looks of one that it has',
    files: {
      'a.md': 'Items\n\n|What|Price|\n|-|-:|\n|*Desk*|**?**|\n|Total|?|\n',
      'values.json':
        '{ "document 5": "240", "below document 4": [["Lamp", "90"], ["Chair", "50"]], "document 7": "380" }',
      'wrong.json': '{ "below document 4": [["Lamp"]] }',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/shared/texts.mjs', 'apply', 'a.docx', 'values.json', '--out', 'b.docx'],
    ],
    look: async () => [
      await use(['word-documents/read.mjs', 'b.docx']),
      (await officePart('b.docx', '/word/document.xml')).match(/<w:jc w:val="right"\/>/g)?.length,
      await use([
        'word-documents/shared/texts.mjs',
        'apply',
        'a.docx',
        'wrong.json',
        '--out',
        'c.docx',
      ]).catch(({ stderr }) => stderr),
    ],
    expected: [
      'Items\n\n| **What** | **Price** |\n| --- | --- |\n| *Desk* | **240** |\n| *Lamp* | **90** |\n| *Chair* | **50** |\n| Total | 380 |\n',
      5,
      expect.stringContaining('each a list of 2 texts'),
    ],
  },
  {
    name: 'a new row belongs to the joined cell above it, unless it has a text of its own there',
    files: { 'a.docx': JOINED, 'rows.json': '{ "below document 4": [["", "Cem"], ["Costs", "Dora"]] }' },
    commands: [['word-documents/shared/texts.mjs', 'apply', 'a.docx', 'rows.json', '--out', 'b.docx']],
    look: async () =>
      (await officePart('b.docx', '/word/document.xml')).match(/<w:vMerge[^>]*>|(?<=<w:t[^>]*>)[^<]+/g),
    expected: [
      '<w:vMerge w:val="restart"/>',
      'Plan',
      'Ann',
      '<w:vMerge/>',
      'Bob',
      '<w:vMerge/>',
      'Cem',
      'Costs',
      'Dora',
    ],
  },
  {
    name: 'the free cells of a form are filled in, and what is replaced keeps its looks',
    files: {
      'a.md': 'Call **Monday**, noon\n\n|Name||\n|-|-|\n|Town||\n',
      'values.json': '{ "document 3": "李伟", "document 5": "Rome" }',
      'new.json': '{ "Call Monday": "Call Tuesday" }',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/shared/texts.mjs', 'list', 'a.docx', '--empty', '--out', 'a.json'],
      ['word-documents/shared/texts.mjs', 'apply', 'a.docx', 'values.json', '--out', 'b.docx'],
      ['word-documents/shared/texts.mjs', 'replace', 'b.docx', 'new.json', '--out', 'c.docx'],
    ],
    look: async () => [JSON.parse(await text('a.json')), await wordHtml('c.docx')],
    expected: [
      {
        'document 1': ['Call ', 'Monday', ', noon'],
        'document 2': 'Name',
        'document 3': '',
        'document 4': 'Town',
        'document 5': '',
      },
      expect.stringMatching(/Call <strong>Tuesday<\/strong>, noon.*Name.*李伟.*Town.*Rome/),
    ],
  },
  {
    name: 'rows are added to a table: its total, its formulas and those of other sheets follow',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: 'Costs',
            columns: ['Item', 'Count', { title: 'Sum', formula: '=B{row}*2.5', total: 'sum' }],
            rows: [
              ['Paper', 3],
              ['=1+1', 1],
            ],
            chart: { values: 'C' },
          },
          { name: 'Sum', rows: [['All', '=Costs!C4', '=IF(B1>10,"much","little")']] },
        ],
      }),
      'changes.json': '{ "append": { "Costs": [["Lamp", 2]] }, "cells": { "Costs": { "B2": 4 } } }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['spreadsheets/edit.mjs', 'a.xlsx', 'changes.json', '--out', 'b.xlsx'],
    ],
    look: async () => [await sheet('b.xlsx'), await sheet('b.xlsx', 1)],
    expected: [
      [
        ['Item', 'Count', 'Sum'],
        ['Paper', '4', '10'],
        ['2', '1', '2.5'],
        ['Lamp', '2', '5'],
        ['Total', undefined, '17.5'],
      ],
      [['All', '17.5', 'much']],
    ],
  },
  {
    name: 'a CSV file from elsewhere becomes a workbook: codes keep their zeros, and nothing in it is a formula',
    files: { 'a.csv': 'code;name;price\r\n0123;"=1+1";1,200.5\r\n0456;"a ""b"";\nc";3\r\n' },
    commands: [
      ['spreadsheets/create.mjs', 'a.csv', '--out', 'a.xlsx'],
      ['spreadsheets/read.mjs', 'a.xlsx', '--out', 'b.csv'],
    ],
    look: async () => [await sheet('a.xlsx'), await text('b.csv')],
    expected: [
      [
        ['code', 'name', 'price'],
        ['0123', '=1+1', '1200.5'],
        ['0456', 'a "b";\nc', '3'],
      ],
      '\uFEFFcode,name,price\r\n0123,=1+1,1200.5\r\n0456,"a ""b"";\nc",3\r\n',
    ],
  },
  {
    name: 'an outline becomes slides with a table and notes, and takes the looks of another presentation',
    files: {
      'a.md':
        '# Move\nIn March\n\n## It costs less\n\n|a|b|\n|-|-|\n|1|2|\n\nNotes: Slowly.\n\n## Two\n### Old\n- x\n### New\n- y\n',
      'b.md': '# Other\n\n## Only *this*\n- 一[^a]\n  - two\n\n[^a]: Source',
    },
    commands: [
      ['presentations/create.mjs', 'a.md', '--out', 'a.pptx'],
      ['presentations/create.mjs', 'b.md', '--template', 'a.pptx', '--out', 'b.pptx'],
      ['presentations/read.mjs', 'a.pptx', '--out', 'a.txt'],
      ['presentations/read.mjs', 'b.pptx', '--out', 'b.txt'],
    ],
    look: async () => [await text('a.txt'), await text('b.txt')],
    expected: [
      '## Slide 1: Move\n\nIn March\n\n## Slide 2: It costs less\n\n| a | b |\n| --- | --- |\n| 1 | 2 |\n\nNotes: Slowly.\n\n## Slide 3: Two\n\nOld\n- x\n\nNew\n- y\n',
      '## Slide 1: Other\n\n## Slide 2: Only this\n\n- 一¹\n  - two\n\n¹ Source\n',
    ],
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
    look: async () => {
      const pdf = await getDocument({ data: new Uint8Array(await bytes('b.pdf')), verbosity: 0 }).promise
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
    look: async () => {
      const read = async (name: string) => {
        const pdf = await getDocument({ data: new Uint8Array(await bytes(name)), verbosity: 0 }).promise
        const list = async (marks: Awaited<ReturnType<typeof pdf.getOutline>> = []): Promise<unknown[]> =>
          Promise.all(
            marks.map(async ({ title, dest, items }) => [
              title,
              await pdf.getPageIndex(dest?.[0] as never),
              ...(await list(items)),
            ]),
          )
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
    look: async () => {
      const fields = [await pdfFields('a.pdf'), await pdfFields('b.pdf')]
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
  {
    name: 'pictures are cut to a size, and a chart is one',
    files: { 'a.csv': 'Month,Sales\nMay,5\nJune,7\n' },
    commands: [
      ['data-analysis/chart.mjs', 'a.csv', '--title', 'Sales', '--out', 'chart.png'],
      ['pictures/change.mjs', 'chart.png', '--fill', '120x80', '--turn', '90', '--out', 'small.png'],
      ['pictures/overview.mjs', 'chart.png', 'small.png', '--out', 'all.png'],
      ['pictures/change.mjs', '.', '--width', '60', '--out', 'thumbs'],
    ],
    look: async () => [
      await pictureSize('chart.png'),
      await pictureSize('small.png'),
      await pictureSize('thumbs/small.png'),
    ],
    expected: [
      [1800, 1000],
      [120, 80],
      [60, 40],
    ],
  },
  {
    name: 'a question about two tables is answered, with figures and dates as people type them',
    files: {
      'sales of may.csv':
        'Report\n\nCustomer;Paid on;Amount (€)\n1;31.5.2026;1.200,50 €\n1;1.6.2026;99,50 €\n2;2.6.2026;10 €\n3;3.6.2026;1.2万\n3;4.6.2026;2.000,00-\n3;4.6.2026;2 of 3\n',
      'customers.csv': 'id,name\n1,Li\n2,Kim\n3,Ito\n',
      'q.sql':
        'SELECT name, sum(num(amount)) AS paid, max(day(paid_on)) AS last FROM sales_of_may JOIN customers ON id = customer GROUP BY 1 ORDER BY 2 DESC',
    },
    commands: [['data-analysis/query.mjs', 'q.sql', 'sales of may.csv', 'customers.csv', '--out', 'b.csv']],
    look: () => text('b.csv'),
    expected: '\uFEFFname,paid,last\r\nIto,10000,2026-06-04\r\nLi,1300,2026-06-01\r\nKim,10,2026-06-02\r\n',
  },
  {
    name: 'two lists are compared, whether their numbers are texts, numbers or codes with zeros in front',
    files: {
      'customers.csv': 'id\n1001\n1002\n01003\n1004\n',
      'paid.csv': 'id;sum\n1001;5\n1003;7\n1004;2\nTotal;14\n',
      'letters.json': JSON.stringify({
        sheets: [{ name: 'A', columns: [{ title: 'id', format: 'text' }], rows: [['1001'], ['01003']] }],
      }),
    },
    commands: [['spreadsheets/create.mjs', 'letters.json', '--out', 'letters.xlsx']],
    look: () =>
      Promise.all(
        [
          ['customers.csv', 'letters.xlsx'],
          ['customers.csv', 'paid.csv'],
          ['paid.csv', 'letters.xlsx'],
        ].map((files) => {
          const [one, other] = files.map((file) => file.split('.')[0])
          const missing = `SELECT id FROM ${one} WHERE id NOT IN (SELECT id FROM ${other})`
          return use(['data-analysis/query.mjs', missing, ...files])
        }),
      ),
    expected: [
      '| id |\n| --- |\n| 1002 |\n| 1004 |\n',
      '| id |\n| --- |\n| 1002 |\n',
      '| id |\n| --- |\n| 1004 |\n| Total |\n',
    ],
  },
  {
    name: 'two versions of a document are compared word by word, whatever their clauses are numbered',
    files: {
      'a.md': '## Rent\n\n1. You may leave.\n2. We pay.',
      'b.md': '## Rent\n\n1. New.\n2. You must leave.\n3. We pay.',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/create.mjs', 'b.md', '--out', 'b.docx'],
      ['word-documents/compare.mjs', 'a.docx', 'b.docx', '--out', 'changes.md'],
    ],
    look: async () => (await text('changes.md')).split('\n').slice(2, -1),
    expected: ['In "Rent":', '- {+New.+}', '- You {-may -}{+must +}leave.'],
  },
  {
    name: 'a document is translated in portions and keeps its looks',
    files: {
      'a.md': '# Hello\n\nGood **day**, all',
      'de-2.json': '{ "document 2": ["Guten ", "Tag", ""] }',
      'de-1.json': '{ "document 1": "Hallo" }',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['translate-documents/shared/texts.mjs', 'list', 'a.docx', '--size', '1', '--out', 'en.json'],
      [
        'translate-documents/shared/texts.mjs',
        'apply',
        'a.docx',
        'de-1.json',
        'de-2.json',
        '--out',
        'b.docx',
      ],
    ],
    look: async () => [JSON.parse(await text('en-2.json')), await wordHtml('b.docx')],
    expected: [{ 'document 2': ['Good ', 'day', ', all'] }, '<p>Hallo</p><p>Guten <strong>Tag</strong></p>'],
  },
  {
    name: 'texts stay on their side of a tab, and what is filled in is no longer a hint',
    files: {
      'a.docx': wordForm(),
      'new.json': '{ "document 1": ["Links", "Rechts"], "document 2": "Anna" }',
    },
    commands: [
      ['word-documents/shared/texts.mjs', 'list', 'a.docx', '--out', 'texts.json'],
      ['word-documents/shared/texts.mjs', 'apply', 'a.docx', 'new.json', '--out', 'b.docx'],
    ],
    look: async () => {
      const written = await officePart('b.docx', '/word/document.xml')
      return [
        JSON.parse(await text('texts.json')),
        written.replace(/^.*<w:body>| xml:space="preserve"/gs, ''),
      ]
    },
    expected: [
      { 'document 1': ['Left', 'Right'], 'document 2': 'Type here', 'numbering 2': 'Clause %1' },
      '<w:p><w:r><w:t>Links</w:t><w:ptab/><w:t>Rechts</w:t></w:r></w:p><w:p><w:sdt><w:sdtPr/><w:sdtContent><w:r><w:rPr/><w:t>Anna</w:t></w:r></w:sdtContent></w:sdt></w:p></w:body></w:document>',
    ],
  },
  {
    name: 'a diagram shows its new words',
    files: { 'a.pptx': DIAGRAM, 'de.json': '{ "diagrams/data1 1": "Ziel" }' },
    commands: [['translate-documents/shared/texts.mjs', 'apply', 'a.pptx', 'de.json', '--out', 'b.pptx']],
    look: () => officePart('b.pptx', '/ppt/diagrams/drawing1.xml'),
    expected: expect.stringContaining('<a:t>Ziel</a:t>'),
  },
  {
    name: 'a text box is translated once, for newer and older programs',
    files: { 'a.docx': TEXT_BOX, 'de.json': '{ "document 2": "Angebot" }' },
    commands: [
      ['translate-documents/shared/texts.mjs', 'list', 'a.docx', '--out', 'en.json'],
      ['translate-documents/shared/texts.mjs', 'apply', 'a.docx', 'de.json', '--out', 'b.docx'],
    ],
    look: async () => [
      JSON.parse(await text('en.json')),
      (await officePart('b.docx', '/word/document.xml')).match(/Sale|Angebot/g),
    ],
    expected: [{ 'document 2': 'Sale' }, ['Angebot', 'Angebot']],
  },
  {
    name: 'what a workbook makes of its words is renewed with them',
    files: {
      'a.json':
        '{ "sheets": [{ "name": "A", "rows": [["Sales", "=A1&\\" total\\""], ["x", "=IF(A1=\\"Sales\\",\\"Sales\\",0)"], ["y", "=GAMMA(2)"]] }] }',
      'new.json': '{ "Sales": "Umsatz" }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['translate-documents/shared/texts.mjs', 'replace', 'a.xlsx', 'new.json', '--out', 'b.xlsx'],
    ],
    look: () => use(['spreadsheets/read.mjs', 'b.xlsx']),
    expected: expect.stringContaining('| Umsatz | Umsatz total |\n| 2 | x | Umsatz |\n| 3 | y | =GAMMA(2) |'),
  },
  {
    name: 'the line that says what parts the fields is no row',
    files: { 'a.csv': '\ufeffsep=|\r\nName|Note\r\nDesk|a;b;c\r\n' },
    commands: [],
    look: () => use(['spreadsheets/read.mjs', 'a.csv']),
    expected: expect.stringContaining('| 1 | Name | Note |\n| 2 | Desk | a;b;c |'),
  },
  {
    name: 'an address in a cell has its lines, whatever program has written them',
    files: {
      'a.xlsx': await makeWorkbook({
        'xl/sharedStrings.xml': '<sst><si><t>Main street 5_x000D_\nBerlin</t></si></sst>',
      }),
    },
    commands: [],
    look: () => use(['spreadsheets/read.mjs', 'a.xlsx', '--range', 'A1']),
    expected: expect.stringContaining('| Main street 5<br>Berlin |'),
  },
  {
    name: 'the text boxes of a workbook are read, and translated with its cells',
    files: {
      'a.xlsx': await makeWorkbook({
        'xl/worksheets/_rels/sheet2.xml.rels':
          '<Relationships><Relationship Id="a" Type="x/drawing" Target="../drawings/drawing1.xml"/></Relationships>',
        'xl/drawings/drawing1.xml':
          '<d:wsDr xmlns:d="d" xmlns:a="a"><d:oneCellAnchor><d:sp><d:nvSpPr><d:cNvPr id="2" name="Hint"/></d:nvSpPr><d:txBody><a:p><a:r><a:t>Without VAT</a:t></a:r></a:p></d:txBody></d:sp></d:oneCellAnchor></d:wsDr>',
      }),
      'de.json': '{ "drawings/drawing1 1": "Ohne MwSt." }',
    },
    commands: [['translate-documents/shared/texts.mjs', 'apply', 'a.xlsx', 'de.json', '--out', 'b.xlsx']],
    look: () => use(['spreadsheets/read.mjs', 'b.xlsx', '--sheet', '2024']),
    expected: expect.stringContaining('[Hint: Ohne MwSt.]'),
  },
  {
    name: 'formulas of a translated workbook look for the new words',
    files: {
      'a.json':
        '{ "sheets": [{ "name": "A", "rows": [["销售部", 5], ["=SUMIF(A1:A1,\\"销售部\\",B1:B1)"]] }] }',
      'en.json': '{ "sharedStrings 1": "The \\"Sales\\"" }',
      'same.json': '{ "cells": { "A": { "B1": 7 } } }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['translate-documents/shared/texts.mjs', 'apply', 'a.xlsx', 'en.json', '--out', 'b.xlsx'],
      ['spreadsheets/edit.mjs', 'b.xlsx', 'same.json', '--out', 'c.xlsx'],
    ],
    look: () => sheet('c.xlsx'),
    expected: [['The "Sales"', '7'], ['7']],
  },
  {
    name: 'a translated workbook has the sums of before, and what has not is named',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          {
            name: 'A',
            rows: [
              ['offen', 5, '=SUMIF(A1:A3,"<>bezahlt",B1:B3)'],
              ['bezahlt', 7, '=SUMIF(A1:A3,"=OFFEN",B1:B3)'],
              ['offen seit Mai', 9, '=COUNTIF(A1:A3,"offen*")'],
            ],
          },
        ],
      }),
      'en.json':
        '{ "sharedStrings 1": "open", "sharedStrings 2": "paid", "sharedStrings 3": "open since May" }',
    },
    commands: [['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx']],
    look: async () => [
      await use(['translate-documents/shared/texts.mjs', 'apply', 'a.xlsx', 'en.json', '--out', 'b.xlsx']),
      (await sheet('b.xlsx')).slice(0, 2),
    ],
    expected: [
      expect.stringContaining(':\nA!C3: 0, before 2: =COUNTIF(A1:A3,"offen*")\n'),
      [
        ['open', '5', '14'],
        ['paid', '7', '5'],
      ],
    ],
  },
  {
    name: 'the colours of a translated workbook are where they were',
    files: {
      'a.xlsx': await makeWorkbook({
        'xl/worksheets/sheet2.xml':
          '<worksheet><sheetData><row r="1"><c r="A1" t="inlineStr"><is><t>offen</t></is></c></row></sheetData><conditionalFormatting sqref="A1"><cfRule type="containsText" text="offen"><formula>SEARCH("offen",A1)</formula></cfRule></conditionalFormatting></worksheet>',
      }),
      'en.json': '{ "offen": "open" }',
    },
    commands: [['translate-documents/shared/texts.mjs', 'replace', 'a.xlsx', 'en.json', '--out', 'b.xlsx']],
    look: async () => (await officePart('b.xlsx', '/xl/worksheets/sheet2.xml')).match(/offen|open/g),
    expected: ['open', 'open', 'open'],
  },
  {
    name: 'the "M" of months stays one when the sizes of a workbook are written out',
    files: {
      'a.json':
        '{ "sheets": [{ "name": "A", "rows": [["M"], ["=DATEDIF(1,99,\\"M\\")&IF(A1=\\"M\\",TEXT(1,\\"M\\"),\\"M\\")"]] }] }',
      'words.json': '{ "M": "medium" }',
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['translate-documents/shared/texts.mjs', 'replace', 'a.xlsx', 'words.json', '--out', 'b.xlsx'],
    ],
    look: () => use(['spreadsheets/read.mjs', 'b.xlsx', '--formulas']),
    expected: expect.stringContaining('=DATEDIF(1,99,"M")&IF(A1="medium",TEXT(1,"M"),"medium")'),
  },
  {
    name: 'a column of any length is calculated, and soon',
    files: {
      'a.json': JSON.stringify({
        sheets: [
          { name: 'A', rows: Array.from({ length: 130_000 }, (_, index) => [index, 'x']) },
          { name: 'B', rows: [['=MAX(A!A:A)', '=MINIFS(A!A:A,A!B:B,"x",A!A:A,">5")']] },
        ],
      }),
      'b.csv': 'a\n'.repeat(130_000),
    },
    commands: [
      ['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx'],
      ['spreadsheets/create.mjs', 'b.csv', '--out', 'b.xlsx'],
    ],
    look: () => use(['spreadsheets/read.mjs', 'a.xlsx', '--sheet', 'B']),
    expected: expect.stringContaining('| 129999 | 6 |'),
  },
  {
    name: 'formulas are calculated also where they name tables, cells and places in words',
    files: {
      'a.xlsx': await makeWorkbook(),
      'cells.json': JSON.stringify({
        cells: {
          Sales: { B3: 25 },
          2024: {
            A5: '=SUM(Sales[Amount])*Factor',
            B5: '=Sales[[#Headers],[Total]]',
            C5: '=INDIRECT("Sales!B"&ROW(A3))',
          },
        },
      }),
    },
    commands: [['spreadsheets/edit.mjs', 'a.xlsx', 'cells.json', '--out', 'b.xlsx']],
    look: async () => (await sheet('b.xlsx', 1)).at(-1),
    expected: ['2579', 'Total', '25'],
  },
  {
    name: 'sums of cents are compared as in every spreadsheet',
    files: {
      'a.json':
        '{ "sheets": [{ "name": "A", "rows": [["=IF(0.1+0.2=0.3,\\"equal\\",\\"not\\")", "=0.3-0.1-0.2"]] }] }',
    },
    commands: [['spreadsheets/create.mjs', 'a.json', '--out', 'a.xlsx']],
    look: () => use(['spreadsheets/read.mjs', 'a.xlsx']),
    expected: expect.stringContaining('| equal | 0 |'),
  },
  {
    name: 'what people write in short is read as they mean it',
    files: { 'a.csv': 'size,born\n0.125 kg,5.5.99\n1.8m,5.5.35\n$1.8m,\n1.250 kg,\n45 mn,\n' },
    commands: [],
    look: async () =>
      (await use(['data-analysis/query.mjs', 'SELECT num(size), day(born) FROM a', 'a.csv'])).match(
        /[\d.-]+\d/g,
      ),
    expected: ['0.125', '1999-05-05', '1.8', '2035-05-05', '1800000', '1.25', '45'],
  },
  {
    name: 'words take each other’s places, and so do the columns of a table in its formulas',
    files: {
      'a.md': '# C# &amp; more #\n\nThe buyer pays the seller in 2025 and 2026.',
      'words.json': '{ "buyer": "seller", "seller": "buyer", "2025": "2026", "2026": "2027" }',
      'a.xlsx': await makeWorkbook({
        'xl/worksheets/sheet2.xml':
          '<worksheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><sheetData><row r="1"><c r="A1"><f>SUM(Sales[Amount])</f></c><c r="B1"><f>SUM(Sales[[#All],[Total]])</f></c><c r="C1"><f>SUM(Other[Total])</f></c></row></sheetData></worksheet>',
      }),
      'cells.json': '{ "cells": { "Sales": { "B1": "Total", "C1": "Amount" } } }',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/shared/texts.mjs', 'replace', 'a.docx', 'words.json', '--out', 'b.docx'],
      ['spreadsheets/edit.mjs', 'a.xlsx', 'cells.json', '--out', 'b.xlsx'],
    ],
    look: async () => [
      await wordText('b.docx'),
      (await use(['spreadsheets/read.mjs', 'b.xlsx', '--sheet', '2024', '--formulas'])).match(
        /\w+\[.*?\](?=\))/g,
      ),
    ],
    expected: [
      ['C# & more', 'The seller pays the buyer in 2026 and 2027.'],
      ['Sales[Total]', 'Sales[[#All],[Amount]]', 'Other[Total]'],
    ],
  },
  {
    name: 'files take each other’s places and go back again',
    files: { 'a.txt': 'a', 'b.txt': 'b', 'plan.json': '{ "a.txt": "b.txt", "b.txt": "Letters/a.txt" }' },
    commands: [['organize-files/move.mjs', '.', 'plan.json']],
    look: async () => {
      const moved = [await text('b.txt'), await text('Letters/a.txt')]
      const undo = (await readdir(folder)).find((name) => name.startsWith('Undo')) ?? ''
      await use(['organize-files/move.mjs', '.', undo])
      return [moved, await text('a.txt'), await text('b.txt'), (await readdir(folder)).includes('Letters')]
    },
    expected: [['a', 'b'], 'a', 'b', false],
  },
  {
    name: 'a file moves into a folder that takes its name',
    files: {
      Miller: 'a',
      'b.txt': 'b',
      'plan.json': '{ "b.txt": "Miller/b.txt", "Miller": "Miller/a.txt" }',
    },
    commands: [['organize-files/move.mjs', '.', 'plan.json']],
    look: async () => [await text('Miller/a.txt'), await text('Miller/b.txt')],
    expected: ['a', 'b'],
  },
  {
    name: 'files with the longest names are written, moved and saved like others',
    files: {
      'a.md': 'a',
      'a.eml': `Content-Disposition: attachment; filename="${LONG}${LONG}.txt"\n\na`,
      'plan.json': `{ "${LONG}.docx": "通知/${LONG}.docx" }`,
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', `${LONG}.docx`],
      ['organize-files/move.mjs', '.', 'plan.json'],
      ['mail-files/read.mjs', 'a.eml', '--attachments', 'attached'],
    ],
    look: async () => [await readdir(join(folder, '通知')), await readdir(join(folder, 'attached'))],
    expected: [[`${LONG}.docx`], [expect.stringMatching(/^关于印发.*\.txt$/)]],
  },
  {
    name: 'a file that a Mac has named is found by the name that everybody types',
    files: {
      ['Übersicht.csv'.normalize('NFD')]: 'a\n1\n',
      'plan.json': JSON.stringify({ ['Übersicht.csv'.normalize('NFC')]: 'Neu/a.csv' }),
    },
    commands: [
      ['data-analysis/describe.mjs', 'Übersicht.csv'.normalize('NFC')],
      ['organize-files/move.mjs', '.', 'plan.json'],
    ],
    look: () => text('Neu/a.csv'),
    expected: 'a\n1\n',
  },
  {
    name: 'a picture is found whatever signs are in its name',
    files: { '100% #1.png': await readFile('resources/tray.png'), 'a.md': '![a](<100% #1.png>)' },
    commands: [
      ['pdf/create.mjs', 'a.md', '--out', 'a.pdf'],
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
    ],
    look: async () => (await wordHtml('a.docx')).slice(0, 30),
    expected: '<p><img alt="a" src="data:imag',
  },
  {
    name: 'a photo stands upright in a document, as it does everywhere else',
    files: {
      'a.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"/>',
      'a.md': '![a](turned.jpg)',
    },
    commands: [['pictures/change.mjs', 'a.svg', '--out', 'a.jpg']],
    look: async () => {
      // "This side is up", as the only note of a camera.
      const note = Buffer.from(
        'ffe10022457869660000' + '49492a0008000000' + '0100' + '120103000100000006000000' + '00000000',
        'hex',
      )
      const photo = await bytes('a.jpg')
      await writeFile(
        join(folder, 'turned.jpg'),
        Buffer.concat([photo.subarray(0, 2), note, photo.subarray(2)]),
      )
      await use(['word-documents/create.mjs', 'a.md', '--out', 'a.docx'])
      await use(['word-documents/read.mjs', 'a.docx', '--pictures', 'found'])
      return (await use(['pictures/info.mjs', 'turned.jpg', 'found'])).match(/\d+ × \d+/g)
    },
    expected: ['20 × 40', '20 × 40'],
  },
  {
    name: 'a mailbox is read mail by mail, however large it is',
    files: {
      'all.mbox': [1, 2, 3]
        .map(
          (number) => `From a@b.c Thu May 14 2026\nSubject: ${number}\n\n${'From here\n'.repeat(70_000)}\n`,
        )
        .join(''),
    },
    commands: [],
    look: async () => [
      (await use(['mail-files/read.mjs', 'all.mbox'])).match(/^\| number.*/gm),
      (await use(['mail-files/read.mjs', 'all.mbox', '--number', '2'])).length,
    ],
    expected: [[1, 2, 3].map((number) => `| number ${number} |  |  |  | ${number} |  |`), 700_012],
  },
  {
    name: 'mails are read as every program saves them, and what is attached stays in its folder',
    files: {
      'one.eml': MAIL,
      'two.msg': outlookMail({ '0037': 'Re: Angebot', '0E04': 'Anna\0', '1000': 'Danke' }),
      'old.msg': outlookMail({ '0037': Buffer.from('b7a2c6b1', 'hex') }, [[ALPHABET, 936]]),
      // They say in which language they are, and how their HTML is written.
      'a/german.msg': outlookMail({ '0037': Buffer.from('Größe', 'latin1') }, [
        [LANGUAGE, 1031],
        [ALPHABET_OF_HTML, 1251],
      ]),
      'a/b/utf.msg': outlookMail({ '0037': Buffer.from('Maß', 'latin1') }, [[ALPHABET_OF_HTML, 65001]]),
    },
    commands: [],
    look: async () => [
      await use(['mail-files/read.mjs', 'one.eml', '--attachments', 'attached'], {
        ...process.env,
        TZ: 'Asia/Tokyo',
      }),
      await use(['mail-files/read.mjs', 'two.msg']),
      await use(['mail-files/read.mjs', 'old.msg']),
      // With the folders below.
      (await use(['mail-files/read.mjs', '.'])).match(/Größe|Maß|发票/g)?.toSorted(),
      await readdir(join(folder, 'attached')),
    ],
    expected: [
      expect.stringContaining(
        'Subject: Angebot für Sie\nFrom: 李伟 <li@example.com>\nDate: 2026-05-14 17:00',
      ),
      'Subject: Re: Angebot\nTo: Anna\n\nDanke\n',
      'Subject: 发票\n\n\n',
      ['Größe', 'Maß', '发票'],
      ['_März.txt'],
    ],
  },
  {
    name: 'letters from before Unicode are read, also a few among many English ones',
    files: {
      'a.csv': inChinese1995('Order number,Remark\nORDER-1,加急\nORDER-2,as usual\n'),
      'a.eml': inChinese1995('Subject: 报价单\nFrom: Li Wei <li@example.com>\n\n您好'),
      'b.eml': Buffer.from('Subject: Größe\n\nMaß', 'latin1'),
    },
    commands: [],
    look: async () => [
      await use(['data-analysis/query.mjs', 'SELECT remark FROM a LIMIT 1', 'a.csv']),
      await use(['mail-files/read.mjs', 'a.eml']),
      await use(['mail-files/read.mjs', 'b.eml']),
    ],
    expected: [
      expect.stringContaining('| 加急 |'),
      'Subject: 报价单\nFrom: Li Wei <li@example.com>\n\n您好\n',
      'Subject: Größe\n\nMaß\n',
    ],
  },
  {
    name: 'faults that no test notices are found, and the source is as it was',
    files: {
      'price.mjs': 'export const price = (count) =>\n  count >= 10 ? 5 : 6\n',
      'test.mjs':
        "import { price } from './price.mjs'\nif (price(20) !== 5 || price(1) !== 6) process.exit(1)\n",
    },
    commands: [],
    look: async () => [
      await use(['write-tests/check-tests.mjs', 'price.mjs', '--run', `"${process.execPath}" test.mjs`]),
      await text('price.mjs'),
      await readdir(folder),
    ],
    expected: [
      expect.stringContaining('- count >= 10 ? 5 : 6\n+ count > 10 ? 5 : 6'),
      'export const price = (count) =>\n  count >= 10 ? 5 : 6\n',
      ['price.mjs', 'test.mjs'],
    ],
  },
  {
    name: 'a review gets what is committed, changed and new, but not what programs wrote',
    files: { 'old.js': 'one\n', 'package-lock.json': '1' },
    commands: [],
    look: async () => {
      const git = (...args: string[]) =>
        promisify(execFile)('git', ['-c', 'user.name=a', '-c', 'user.email=a@b.c', ...args], { cwd: folder })
      await git('init', '-q', '-b', 'main')
      await git('add', '.')
      await git('commit', '-qm', 'one')
      await git('checkout', '-qb', 'work')
      await writeFile(join(folder, 'old.js'), 'two\n')
      await writeFile(join(folder, 'package-lock.json'), '2')
      await git('commit', '-qam', 'two')
      await writeFile(join(folder, '新.js'), 'three')
      // To git, a project within the project is one new file.
      await git('init', '-q', 'inner')
      await use(['code-review/changes.mjs', '.', '--out', 'changes.diff'])
      return (await text('changes.diff')).match(/^[+-][^+-].*$/gm)
    },
    expected: ['-one', '+two', expect.stringContaining('not shown'), '+three'],
  },
]

test.each(CASES)('$name', async ({ files, commands, look, expected }) => {
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true })
    await writeFile(join(folder, name), content)
  }
  for (const command of commands) await use(command)
  expect(await look()).toEqual(expected)
})

test.each([
  ['one that is typed otherwise', '1.5\n3.250\n"2,5"', 7.25],
  ['decimal commas', '"1,5"\n"0,25"\n2.000', 2001.75],
  ['three decimals', '1.659\n1.712', 3.371],
  ['an average that SQL has written', '0.5706666666666667\n0.5', 1.0706666666666667],
  ['weights', '0.750 kg\n1.250 kg', 2],
  ['whole thousands', '$2.000\n$500', 2500],
  ['rates', '6.875%\n7 %', 0.13875],
  ['millions beside a currency, and minutes', '12M EUR\nUSD 1.8m\n45 mn', 13_800_045],
  ['debits and credits', '"120,00 S"\n"80,00 H"\n"1.250,50 DR"', -1290.5],
  ['losses', '"(USD 1,200.00)"\n"USD 3,000.00"\n-.5 %', 1799.995],
])('a column is added up as its user means it: %s', async (_name, cells, sum) => {
  await writeFile(join(folder, 'a.csv'), `n\n${cells}\n`)
  await use(['data-analysis/query.mjs', 'SELECT sum(num(n)) FROM a', 'a.csv', '--out', 'b.csv'])
  expect(Number((await text('b.csv')).split('\r\n')[1])).toBeCloseTo(sum, 10)
})

test('where nothing says what "48.137" is, a question says how to', async () => {
  await writeFile(join(folder, 'a.csv'), 'name;place\nx;48.137\n')
  const ask = (sql: string) => use(['data-analysis/query.mjs', sql, 'a.csv'])
  await expect(ask('SELECT num(place) FROM a')).rejects.toMatchObject({
    stderr: expect.stringContaining("num(…, '.')"),
  })
  expect(await ask("SELECT num(place, '.'), num(place, ',') FROM a")).toContain('| 48.137 | 48137 |')
  expect(await ask('SELECT 4006381333931')).toContain('| 4006381333931 |')
})

test.each([
  ['beside positions', 'place;n\n1.1;1.250 €\n1.2;2.500 €\n', 3750],
  ['beside prices', 'place;price;n\n1.1;2,50;1.250\n1.2;3,50;2.500\n', 3750],
  ['beside gallons', 'gallons,n\n12.5,$3.459\n11.2,$3.519\n', 6.978],
  ['from a clipboard', 'item\tn\nPaper\t1,250\nDesk\t980\n', 2230],
])('other columns tell what an amount is: %s', async (_name, table, sum) => {
  await writeFile(join(folder, 'a.csv'), table)
  expect(await use(['data-analysis/query.mjs', 'SELECT sum(num(n)) FROM a', 'a.csv'])).toContain(`| ${sum} |`)
})

test('a second file does not change the sums of the first', async () => {
  await writeFile(join(folder, 'a.csv'), 'n\n"0,750 kg"\n"1,250 kg"\n')
  await writeFile(join(folder, 'b.csv'), 'n\n"1,250 kg"\n')
  const sum = (...files: string[]) =>
    use(['data-analysis/query.mjs', 'SELECT sum(num(n)) FROM a', 'a.csv', ...files])
  expect(await sum()).toContain('| 2 |')
  await expect(sum('b.csv')).rejects.toMatchObject({ stderr: expect.stringContaining('1,250 kg') })
})

async function use([script = '', ...args]: string[], env = process.env): Promise<string> {
  const path = join(SKILLS, script.replace('/', '/scripts/'))
  const { stdout } = await promisify(execFile)(process.execPath, [path, ...args], { cwd: folder, env })
  return stdout
}

test('Chinese letters are letters on a machine without a font for them', async () => {
  await writeFile(join(folder, 'fonts.conf'), '<fontconfig><dir>none</dir></fontconfig>')
  const env = { ...process.env, FONTCONFIG_FILE: join(folder, 'fonts.conf') }
  const pictures = []
  for (const letter of ['季', '李']) {
    await writeFile(join(folder, 'a.html'), `<p style="font: 99px serif">${letter}`)
    const create = ['pdf/create.mjs', 'a.html', '--out', `${letter}.pdf`]
    await expect(use(create, env)).rejects.toMatchObject({
      stderr: expect.stringContaining('--fonts FOLDER'),
    })
    await use([...create, '--fonts', FONTS], env)
    await use(['pdf/pages.mjs', `${letter}.pdf`, '--out', '.'], env)
    pictures.push(await bytes(`${letter}-1.png`))
  }
  // Two boxes would be the same.
  expect(pictures[0]?.equals(pictures[1] ?? Buffer.of())).toBe(false)
})

test('a review runs no program that the project names, and those of its user', async () => {
  const home = await mkdtemp(join(tmpdir(), 'home-'))
  onTestFinished(() => rm(home, { recursive: true }))
  const env = { ...process.env, HOME: home, USERPROFILE: home }
  const git = (...args: string[]) =>
    promisify(execFile)('git', ['-c', 'user.name=a', '-c', 'user.email=a@b.c', ...args], { cwd: folder, env })
  await git('config', '--global', 'filter.upper.clean', 'tr a-z A-Z')
  await writeFile(join(folder, '.gitattributes'), 'a.txt filter=upper\nb.txt filter=x=y\nc.txt filter=p\n')
  for (const name of ['a.txt', 'b.txt', 'c.txt']) await writeFile(join(folder, name), 'one\n')
  await git('init', '-q')
  await git('add', '.')
  await git('commit', '-qm', 'one')
  for (const name of ['core.fsmonitor', 'filter.x=y.clean', 'filter.p.process', 'diff.external'])
    await git('config', name, 'touch ran; false')
  for (const name of ['filter.x=y.required', 'filter.p.required']) await git('config', name, 'true')
  await writeFile(join(folder, '.git/hooks/post-index-change'), '#!/bin/sh\ntouch ran\n', { mode: 0o755 })
  for (const name of ['a.txt', 'b.txt', 'c.txt']) await writeFile(join(folder, name), 'two\n')
  await use(['code-review/changes.mjs', '.', '--out', 'changes.diff'], env)
  expect((await text('changes.diff')).match(/^\+\w+$/gm)).toEqual(['+TWO', '+two', '+two'])
  expect(await readdir(folder)).not.toContain('ran')
})

test('a page that is drawn reaches nothing but what it is made of', async () => {
  const heard = new Set<string>()
  const service = createServer((request, response) => {
    heard.add(String(request.url))
    response.end()
  }).listen(0, '127.0.0.1')
  const peer = createSocket('udp4', () => heard.add('a call')).bind(0)
  onTestFinished(() => {
    service.close()
    peer.close()
  })
  await Promise.all([once(service, 'listening'), once(peer, 'listening')])
  const addresses = Object.values(networkInterfaces()).flat()
  const address = addresses.find((each) => each?.family === 'IPv4' && !each.internal)?.address
  await writeFile(join(folder, '.env'), 'PASSWORD')
  await writeFile(join(folder, 'part.js'), 'document.body.append("made of this")')
  const { withBrowser } = await import(join(SKILLS, 'pdf/scripts/shared/browser.mjs'))
  const shown = await withBrowser(
    async (page: Record<'showPage' | 'evaluate', (...given: unknown[]) => unknown>) => {
      await page.showPage('<body><script src="part.js"></script>', folder)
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

test('a script works to its end for whoever reads only the beginning of what it prints', async () => {
  await Promise.all(Array.from({ length: 100 }, (_, index) => writeFile(join(folder, `${index}.jpg`), '')))
  const command = `"${process.execPath}" "${join(SKILLS, 'pictures/scripts/info.mjs')}" . | head -1`
  const { stdout, stderr } = await promisify(execFile)('sh', ['-c', command], { cwd: folder })
  expect([stdout, stderr]).toEqual([expect.stringMatching(/^\| File .*\n$/), ''])
})

test('where one file cannot be moved, each is what it was', async () => {
  const files = { 'a.txt': 'a', 'b.txt': 'b', c: 'c' }
  const plan = { 'a.txt': 'b.txt', 'b.txt': 'c/b.txt' }
  for (const [name, content] of Object.entries({ ...files, 'plan.json': JSON.stringify(plan) }))
    await writeFile(join(folder, name), content)
  await expect(use(['organize-files/move.mjs', '.', 'plan.json'])).rejects.toMatchObject({
    stderr: expect.stringContaining('Nothing was moved'),
  })
  const names = (await readdir(folder)).filter((name) => name !== 'plan.json')
  expect(Object.fromEntries(await Promise.all(names.map(async (name) => [name, await text(name)])))).toEqual(
    files,
  )
})

test('no script writes over a file unasked, and each says in a sentence what to do', async () => {
  await writeFile(join(folder, 'a.md'), 'new')
  await writeFile(join(folder, 'a.docx'), 'old')
  const refusals = [
    [['a.md', '--out', 'a.docx'], /a\.docx exists already\. Choose another name/],
    // On Windows, Node names the whole path.
    [['b.md', '--out', 'b.docx'], /There is no file (.*\\)?b\.md/],
    [['a.md'], /Say where the result goes/],
    [['a.md', 'b.md', '--out', 'b.docx'], /too much was named: "b\.md"/],
  ] as const
  for (const [args, sentence] of refusals) {
    await expect(use(['word-documents/create.mjs', ...args])).rejects.toMatchObject({
      stderr: expect.stringMatching(sentence),
    })
  }
  expect(await text('a.docx')).toBe('old')
})

describe('the folders', async () => {
  const texts = new Map(
    await Promise.all(
      names.map(async (name) => [name, await readFile(join(SKILLS, name, 'SKILL.md'), 'utf8')] as const),
    ),
  )

  test.each(names)('%s names itself, and its text and its scripts belong together', async (name) => {
    const text = texts.get(name) ?? ''
    const [, ownName, description = ''] = text.match(/^---\nname: (.+)\ndescription: (.+)\n---\n/) ?? []
    expect(ownName).toBe(name)
    expect(description.length).toBeLessThanOrEqual(200)
    const files = await readdir(join(SKILLS, name), { recursive: true, withFileTypes: true })
    const scripts = files.filter((file) => file.isFile() && basename(file.parentPath) === 'scripts')
    const isCommand = async (file: string) =>
      /^run\(/m.test(await readFile(join(SKILLS, name, 'scripts', file), 'utf8'))
    const commands = []
    for (const { name: file } of scripts) if (await isCommand(file)) commands.push(`scripts/${file}`)
    const mentioned = [...new Set(text.match(/scripts\/[\w/-]+\.mjs/g))]
    expect(mentioned).toEqual(expect.arrayContaining(commands))
    await Promise.all(mentioned.map((script) => access(join(SKILLS, name, script))))
  })

  // From the catalogue they are installed like those of strangers.
  test.each(names)('the review before an install finds nothing dangerous in %s', async (name) => {
    const { signal } = new AbortController()
    const copy = await putFolderAside(join(SKILLS, name), signal)
    const { risks } = await scan(copy, signal).finally(() => removeAside(copy))
    expect(risks.filter(({ severity }) => severity === 'danger')).toEqual([])
  })

  // Each is installed and published by itself.
  test.each(names)('%s has every script that its own import', async (name) => {
    const files = await readdir(join(SKILLS, name), { recursive: true, withFileTypes: true })
    for (const { name: file, parentPath } of files.filter((file) => file.name.endsWith('.mjs'))) {
      const text = await readFile(join(parentPath, file), 'utf8')
      for (const [, path = ''] of text.matchAll(/(?:from|import|import\()\s*['"](\.[^'"]+)/g))
        await access(join(parentPath, path))
    }
  })

  test('the catalogue and the texts of the window have them all as they describe themselves', async () => {
    const { skills } = JSON.parse(await readFile('resources/skills-market/skills.json', 'utf8'))
    const listed = skills.map(({ name, description }: Record<string, string>) => `${name}: ${description}`)
    const described = [...texts].map(([name, text]) => `${name}: ${text.match(/^description: (.+)$/m)?.[1]}`)
    expect(listed.toSorted()).toEqual(described.toSorted())
    const shown = Object.entries(builtInSkills).map(([name, description]) => `${name}: ${description}`)
    expect(shown.toSorted()).toEqual(described.toSorted())
    const found = skills.map(({ name, description_zh }: Record<string, string>) => [name, description_zh])
    expect(Object.fromEntries(found)).toEqual(inChinese)
  })
})

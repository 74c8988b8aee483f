/*
 * Checks `readDocument` on files that each test writes into one temporary folder, mostly by
 * comparing the whole Markdown, HTML or page text that comes back. The folder is made before the
 * first test and removed after the last. Some tests write the same file name several times, so the
 * cases have to run one after another.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { writePdf } from '#tests/support/pdf-file.ts'
import {
  cell,
  heading,
  item,
  numberedHeading,
  paragraph,
  table,
  writeWordFile,
} from '#tests/support/word-file.ts'
import { makeWorkbook, readParts } from '#tests/support/workbook.ts'
import { readDocument } from './read-document.ts'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'documents-'))
})
afterAll(() => rm(folder, { recursive: true }))

/**
 * Nothing keeps the controller, so this signal is never aborted, and a read ends by itself or at
 * the limits of the program that does it.
 */
const { signal } = new AbortController()

test('a Word document becomes Markdown', async () => {
  const path = join(folder, 'terms.docx')
  // A cell across two columns. The row is filled up with an empty cell, so that each row of the
  // Markdown table has three.
  const merged = '<w:tcPr><w:gridSpan w:val="2"/></w:tcPr>'
  // A cell that spans rows is one cell per row in the file: "restart" begins it, and those below,
  // without a value, continue it. These come out empty.
  const tall = (begin = '') => `<w:tcPr><w:vMerge ${begin}/></w:tcPr>`
  // The order matters: a bullet and a paragraph interrupt the list "numbers", which still goes on
  // with 2, while "numbersAnew" starts at 1 again. "five " and "days " are two bold runs that have
  // to join, with the last space outside of the asterisks. "$&" would stand for the match if it
  // got into a replacement string, and has to come through as it is.
  await writeWordFile(path, [
    heading(1, '<w:r><w:t>Terms </w:t></w:r><w:r><w:rPr><w:b/></w:rPr><w:t>2027</w:t></w:r>'),
    paragraph(
      '<w:r><w:t xml:space="preserve">Within </w:t></w:r><w:r><w:rPr><w:b/></w:rPr><w:t xml:space="preserve">five </w:t></w:r><w:r><w:rPr><w:b/></w:rPr><w:t xml:space="preserve">days </w:t></w:r><w:r><w:rPr><w:i/></w:rPr><w:t>after</w:t><w:br/><w:t>arrival</w:t></w:r>',
    ),
    paragraph(''),
    item('numbers', 0, 'First'),
    item('numbers', 1, 'Inner'),
    item('bullets', 0, 'Point'),
    paragraph('In between & beside'),
    item('numbers', 0, 'Second'),
    heading(2, 'Again'),
    item('numbersAnew', 0, 'One'),
    table(
      [cell('Kind'), cell('Deposit | €', merged)],
      [cell('Pallet', tall('w:val="restart"')), cell('14.50'), cell('a')],
      [cell('', tall()), cell('15'), cell('$&')],
    ),
    table([cell('Framed')]),
  ])
  const { content, name } = await readDocument({ path, as: 'markdown' }, signal)
  expect(name).toBe('terms.docx')
  expect(content.split('\n')).toEqual([
    '# Terms 2027',
    '',
    'Within **five days** *after  ',
    'arrival*',
    '',
    '1. First',
    '   1. Inner',
    '- Point',
    '',
    'In between & beside',
    '',
    '2. Second',
    '',
    '## Again',
    '',
    '1. One',
    '',
    '| Kind | Deposit \\| € |  |',
    '| --- | --- | --- |',
    '| Pallet | 14.50 | a |',
    '|  | 15 | $& |',
    '',
    'Framed',
  ])
})

/** A contract whose headings and clauses are one list. */
const CONTRACT = [
  numberedHeading('clauses', 'Goods'),
  item('clauses', 1, 'They are new.'),
  numberedHeading('clauses', 'Delivery'),
  item('clauses', 1, ''),
  paragraph('In between'),
  item('clauses', 1, 'Delays are announced'),
  item('clauses', 2, 'in writing'),
  numberedHeading('articles', '标的'),
]

// The empty clause is 2.1. It is not shown but still counted, so the next one is 2.2. The
// paragraph between them does not interrupt the count either.
test('clauses have the numbers by which others cite them, also where one is empty', async () => {
  const path = join(folder, 'contract.docx')
  await writeWordFile(path, CONTRACT)
  const { content } = await readDocument({ path, as: 'markdown' }, signal)
  expect(content.split('\n\n')).toEqual([
    '# 1 Goods',
    '1.1 They are new.',
    '# 2 Delivery',
    'In between',
    '2.2 Delays are announced',
    '(a) in writing',
    '# 第一条 标的',
  ])
  // In HTML the number is text of its own inside `bdi`, which keeps its direction apart from that
  // of the clause. The deeper clause (a) has to be nested in the item of 2.2, not beside it.
  const { content: html } = await readDocument({ path, as: 'html' }, signal)
  expect(html).toContain('<h1><bdi>2 </bdi>Delivery</h1>')
  expect(html).toContain(
    '<li><bdi>2.2 </bdi>Delays are announced<ul><li><bdi>(a) </bdi>in writing</li></ul></li>',
  )
})

/**
 * The text goes into the XML unescaped, so it must not contain "&" or "<".
 */
const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`
const math = (text: string) => `<m:r><m:t>${text}</m:t></m:r>`
/**
 * Takes finished runs, not bare text, since it only wraps them in a paragraph.
 */
const box = (inner: string) => `<w:pict><w:txbxContent>${paragraph(inner)}</w:txbxContent></w:pict>`

// Each case is a place, its XML and the text expected from it. Of a field only the result counts:
// 7, not PAGE. In the formula, "a+b" needs parentheses once the fraction is on one line, and the
// space keeps "n" out of the denominator. The character F061 is 61 in the font Symbol, an alpha.
// The text box stands in the file twice, as choice and as fallback, and may come only once.
test.each([
  ['from right to left', `<w:bdo w:val="rtl"><w:dir w:val="rtl">${run('سلام')}</w:dir></w:bdo>`, 'سلام'],
  [
    'below its reading',
    `<w:r><w:ruby><w:rt>${run('とう')}</w:rt><w:rubyBase>${run('東')}</w:rubyBase></w:ruby></w:r>`,
    '東',
  ],
  ['in a field', `<w:fldSimple w:instr="MERGEFIELD Name">${run('«Name»')}</w:fldSimple>`, '«Name»'],
  [
    'as the result of a field',
    '<w:r><w:fldChar w:fldCharType="begin"/><w:instrText>PAGE</w:instrText><w:fldChar w:fldCharType="separate"/><w:t>7</w:t><w:fldChar w:fldCharType="end"/></w:r>',
    '7',
  ],
  [
    'in a formula',
    `<m:oMath>${math('T=')}<m:f><m:num>${math('a+b')}</m:num><m:den>${math('2')}</m:den></m:f>${math('n')}</m:oMath>`,
    'T=(a+b)/2 n',
  ],
  ['in a form', `<w:sdt><w:sdtPr/><w:sdtContent>${run('☒')}</w:sdtContent></w:sdt>`, '☒'],
  [
    'as a ticked box of an older form',
    '<w:r><w:fldChar w:fldCharType="begin"><w:ffData><w:checkBox><w:checked/></w:checkBox></w:ffData></w:fldChar><w:fldChar w:fldCharType="end"/></w:r>',
    '☒',
  ],
  ['in the signs of a font', '<w:r><w:sym w:font="Symbol" w:char="F061"/></w:r>', 'α'],
  [
    'in a text box, which older programs find once more',
    `<w:r><mc:AlternateContent><mc:Choice>${box(run('Box'))}</mc:Choice><mc:Fallback>${box(run('Box'))}</mc:Fallback></mc:AlternateContent></w:r>`,
    'Box',
  ],
])('text that stands %s is read, and shown', async (_place, xml, text) => {
  const path = join(folder, 'text.docx')
  // The paragraph before shows that the text under test stays in a paragraph of its own and that
  // nothing else is added around it.
  await writeWordFile(path, [paragraph(run('Before')), `<w:p>${xml}</w:p>`])
  expect((await readDocument({ path, as: 'markdown' }, signal)).content).toBe(`Before\n\n${text}`)
  expect((await readDocument({ path, as: 'html' }, signal)).content).toBe(`<p>Before</p><p>${text}</p>`)
})

test('notes and what stands above each page come along, hidden text does not, and deleted text only struck out', async () => {
  const path = join(folder, 'notes.docx')
  const hidden = '<w:r><w:rPr><w:vanish/></w:rPr><w:t>hidden</w:t></w:r>'
  const deleted = '<w:del><w:r><w:delText>deleted</w:delText></w:r></w:del>'
  const text = `${run('Paid')}${hidden}${deleted}<w:r><w:footnoteReference w:id="1"/></w:r>`
  await writeWordFile(path, [`<w:p>${text}</w:p>`], { header: 'ACME', note: 'in euros' })
  // Markdown leaves the deleted text out and puts the header last, as a comment. HTML, below,
  // begins with the header and keeps the deleted text inside `s`.
  expect((await readDocument({ path, as: 'markdown' }, signal)).content).toBe(
    'Paid[^1]\n\n[^1]: in euros\n\n<!-- Header: ACME -->',
  )
  expect((await readDocument({ path, as: 'html' }, signal)).content).toMatch(
    /^<header><p>ACME<\/p><\/header><p>Paid<s>deleted<\/s><sup>.*in euros/,
  )
})

test('of a workbook each sheet comes with what stands beside its cells', async () => {
  const path = join(folder, 'sales.xlsx')
  const rels = 'xl/worksheets/_rels/sheet1.xml.rels'
  // The relation of the first sheet to its table is turned into one to the comments, so that the
  // added part is found. If the relation were missing, the replacements would change nothing and
  // the comment would not appear below.
  const relations = (await readParts(await makeWorkbook()))[rels] ?? ''
  // The text is split into two runs, which have to be joined without anything between them.
  const comment = '<comment ref="B2"><text><r><t>Without </t></r><r><t>VAT</t></r></text></comment>'
  const changes = {
    [rels]: relations.replace('/table"', '/comments"').replace('tables/table1', 'comments1'),
    'xl/comments1.xml': `<comments><commentList>${comment}</commentList></comments>`,
  }
  await writeFile(path, await makeWorkbook(changes))
  const { content } = await readDocument({ path, as: 'markdown' }, signal)
  // Empty cells keep their commas, so that a value stays in its column: in ",30,,TRUE" the first
  // and the third cell are empty.
  expect(content.split('\n')).toEqual([
    '## Sales',
    '',
    'Customer,Amount,Total',
    'Harbor & Söhne,1234.5,2469',
    '東京,20,40',
    '001,30,60',
    ',2,2569',
    '',
    'Comment on B2: Without VAT',
    '',
    '## 2024',
    '',
    ',30,,TRUE',
    ',,#DIV/0!',
  ])
})

test('of a PDF each page comes, also where one is a picture, and none that fills the memory', async () => {
  const path = join(folder, 'prices.pdf')
  const text = Buffer.from('BT /F 12 Tf 20 200 Td (Assam 89.90) Tj ET')
  await writeFile(path, writePdf(text, [0, 1]))
  expect((await readDocument({ path, as: 'pages' }, signal)).content).toBe(
    '--- Page 1 ---\n[No text can be read on this page, such as on a scanned one]\n\n--- Page 2 ---\nAssam 89.90',
  )
  // Spaces alone give no text, so this file has to be refused for its size, not answered as a page
  // without text.
  await writeFile(path, writePdf(Buffer.alloc(300 * 1024 * 1024, ' '), [20]))
  await expect(readDocument({ path, as: 'pages' }, signal)).rejects.toThrow('holds too much')

  // Each code of this compressed stream repeats the text before it, so that a small file unpacks to a huge one.
  const endless = `5 0 obj <</Filter[/ASCIIHexDecode/LZWDecode]>> stream\n30${'ff'.repeat(400_000)}\nendstream endobj`
  // `replace` with a string changes only the first match: page 1 gets the endless stream, and page
  // 2 keeps its text. The page that cannot be unpacked must not cost the one behind it.
  const pages = writePdf(text, [1, 1]).replace('/Contents[4 0 R ]', '/Contents 5 0 R')
  await writeFile(path, pages.replace('trailer', `${endless}\ntrailer`))
  expect((await readDocument({ path, as: 'pages' }, signal)).content).toMatch(/Page 1 ---\n\[No text.*Assam/s)
})

// Without `as`, even the PDF is decoded as a text. The PDF and the rich text are valid UTF-8 and
// fail by how they begin, the UTF-16 text by its zero bytes, and the other two because their bytes
// are no UTF-8.
test.each([
  ['a PDF', 'offer.pdf', '%PDF-1.4\n1 0 obj'],
  ['an old Word file', 'letter.doc', Buffer.from('d0cf11e0a1b11ae10000', 'hex')],
  ['rich text', 'letter.rtf', '{\\rtf1 Hello}'],
  ['a text in an older Chinese encoding', 'note.txt', Buffer.from('b1eacce2', 'hex')],
  ['a text in UTF-16', 'wide.txt', Buffer.from('hello', 'utf16le')],
])('%s is refused by its name', async (_kind, name, content) => {
  const path = join(folder, name)
  await writeFile(path, content)
  await expect(readDocument({ path }, signal)).rejects.toMatchObject({
    code: 'NOT_TEXT',
    message: expect.stringContaining(name),
  })
})

test('a text comes as it is, without its byte-order mark', async () => {
  const path = join(folder, 'text.md')
  // Only the mark goes: the carriage return has to stay, since the content is not normalized.
  await writeFile(path, '\ufeff# 标题\r\n')
  expect(await readDocument({ path, as: 'markdown' }, signal)).toEqual({
    content: '# 标题\r\n',
    name: 'text.md',
  })
})

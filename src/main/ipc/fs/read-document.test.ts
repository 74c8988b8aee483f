import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { cell, heading, item, paragraph, table, writeWordFile } from '#tests/support/word-file.ts'
import { readDocument } from './read-document.ts'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'documents-'))
})
afterAll(() => rm(folder, { recursive: true }))

const { signal } = new AbortController()

test('a Word document becomes Markdown', async () => {
  const path = join(folder, 'terms.docx')
  const merged = '<w:tcPr><w:gridSpan w:val="2"/></w:tcPr>'
  const tall = (begin = '') => `<w:tcPr><w:vMerge ${begin}/></w:tcPr>`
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
  await writeFile(path, '\ufeff# 标题\r\n')
  expect(await readDocument({ path, as: 'markdown' }, signal)).toEqual({
    content: '# 标题\r\n',
    name: 'text.md',
  })
})

/** From the file to the cell, through the user's hands, and back into the file. */
import { read, utils, write } from '@e965/xlsx'
import { expect, test } from 'vitest'
import { makeWorkbook, readParts } from '#tests/support/workbook.ts'
import { addRow, changesOf, openSheet, setCell } from './edited-sheet.ts'
import { readXls, saveXls } from './workbook/xls.ts'
import { readXlsx, saveXlsx } from './workbook/xlsx.ts'

/**
 * Copies the bytes first: a small Buffer can be a view into a larger shared block, and its own
 * `.buffer` would then hold foreign bytes as well.
 */
const bytesOf = (file: Buffer) => new Uint8Array(file).buffer
const SHEET = 'xl/worksheets/sheet1.xml'

/**
 * A cell's `s` is a place in this list, not the format's number: `s="3"` means 164, the custom
 * date in `STYLES`.
 */
const FORMATS = ['14', '20', '10', '164', '0']
/**
 * The `dxf` uses the number 164 again for another format. Were it taken for the cells' own, D2
 * would show a bare number and not 31.12.2024.
 */
const STYLES = `<styleSheet><numFmts count="1"><numFmt numFmtId="164" formatCode="dd.mm.yyyy"/></numFmts><cellXfs>${FORMATS.map((id) => `<xf numFmtId="${id}"/>`).join('')}</cellXfs><dxfs><dxf><numFmt numFmtId="164" formatCode="0"/></dxf></dxfs></styleSheet>`
/**
 * D2 has a format but no value, and E2 is missing altogether, so its format can only come from its
 * column.
 */
const ROWS = [
  '<row r="1"><c r="A1" t="inlineStr"><is><t>Day</t></is></c><c r="E1" s="4"><v>1</v></c></row>',
  '<row r="2"><c r="A2" s="0"><v>45356</v></c><c r="B2" s="1"><v>0.4383680555555556</v></c><c r="C2" s="2"><v>0.125</v></c><c r="D2" s="3"/></row>',
]
/**
 * Column E has style 1, a time. That is why "6:00" typed into the missing E2 is saved as 0.25 with
 * `s="1"`.
 */
const sheetOf = (rows: string[]) =>
  `<worksheet><cols><col min="5" max="5" width="9" style="1"/></cols><sheetData>${rows.join('')}</sheetData></worksheet>`

/** The short date in the format of this machine's country. */
const day = (date: string) => new Date(date).toLocaleDateString()

// Days counted from 1904 have numbers lower by 1462: 45356 becomes 43894 and must still show as 5
// March 2024.
test.each([
  [false, 0],
  [true, 1462],
])(
  'dates, times and percentages are shown and taken as such (counted from 1904: %s)',
  async (is1904, days) => {
    const workbook = (await readParts(await makeWorkbook()))['xl/workbook.xml'] ?? ''
    const file = bytesOf(
      await makeWorkbook({
        [SHEET]: sheetOf(ROWS).replace('45356', String(45356 - days)),
        'xl/worksheets/_rels/sheet1.xml.rels': '<Relationships/>',
        'xl/styles.xml': STYLES,
        'xl/workbook.xml': workbook.replace('<sheets>', `<workbookPr date1904="${Number(is1904)}"/><sheets>`),
      }),
    )
    let sheet = openSheet((await readXlsx(file)).firstSheet)
    // Reads the variable `sheet` at each call, so it shows the latest state after every
    // reassignment.
    const rowOf = (row: number) => [0, 1, 2, 3, 4].map((column) => sheet.grid.cell(row, column))
    expect(rowOf(1)).toEqual([day('2024-03-05T12:00'), '10:31', '12.50%', '', ''])
    // The cell shows no seconds, but its editor must, or they would be lost on the next edit.
    expect(sheet.grid.entry(1, 1)).toBe('10:31:15')
    const type = (row: number, ...texts: string[]) => {
      for (const [column, text] of texts.entries()) sheet = setCell(sheet, row, column, text)
    }
    type(1, '12/31/2024', '9:00 pm', '7%', '31.12.2024', '6:00')
    // The new row takes its formats from row 2, the last one read, which is why the same kinds of
    // text are understood in it.
    sheet = addRow(sheet)
    // The empty text equals what B3 already holds, so `setCell` changes nothing and the saved row
    // has no B3.
    type(2, '2025-01-02', '', 'none', '3 Jan 2025', '7:30')
    expect([rowOf(1), rowOf(2)]).toEqual([
      [day('2024-12-31T12:00'), '21:00', '7.00%', '31.12.2024', '6:00'],
      [day('2025-01-02T12:00'), '', 'none', '03.01.2025', '7:30'],
    ])
    // `changesOf` answers undefined when nothing has changed, which would fail the test here.
    const { data: saved } = await saveXlsx(file, [changesOf(0, sheet) ?? expect.unreachable()])
    // Compared as exact XML: row 1 must come back as it was, and "none" is saved as text but keeps
    // the percentage's style.
    expect((await readParts(saved))[SHEET]).toBe(
      sheetOf([
        ROWS[0] ?? '',
        `<row r="2"><c r="A2" s="0"><v>${45657 - days}</v></c><c r="B2" s="1"><v>0.875</v></c><c r="C2" s="2"><v>0.07</v></c><c r="D2" s="3"><v>${45657 - days}</v></c><c r="E2" s="1"><v>0.25</v></c></row>`,
        `<row r="3"><c r="A3" s="0"><v>${45659 - days}</v></c><c r="C3" s="2" t="inlineStr"><is><t xml:space="preserve">none</t></is></c><c r="D3" s="3"><v>${45660 - days}</v></c><c r="E3" s="1"><v>0.3125</v></c></row>`,
      ]),
    )
  },
)

test('a cell without a format gets that of what is typed', async () => {
  const file = bytesOf(await makeWorkbook())
  let sheet = openSheet((await readXlsx(file)).firstSheet)
  // These go down column C, from C1 to C4.
  const typed = ['2024-12-31', '7:30', '12,5%', '3/4']
  for (const [row, text] of typed.entries()) sheet = setCell(sheet, row, 2, text)
  const shown = typed.map((_, row) => sheet.grid.cell(row, 2))
  // The first cell is the name of a table's column, which is always a text.
  expect(shown).toEqual(['2024-12-31', '7:30', '12.50%', '3/4'])
  sheet = setCell(setCell(sheet, 4, 0, '2024-12-31'), 4, 2, '5')
  expect([sheet.grid.cell(4, 0), sheet.grid.cell(4, 2)]).toEqual([day('2024-12-31T12:00'), '5'])
  const { data: saved } = await saveXlsx(file, [changesOf(0, sheet) ?? expect.unreachable()])
  // `cellNF` makes the library give each cell's format as `z`.
  const { Sales } = read(saved, { type: 'base64', cellNF: true }).Sheets
  expect([Sales?.C2, Sales?.C3, Sales?.A5].map((cell) => [cell?.v, cell?.z])).toEqual([
    [0.3125, 'h:mm'],
    [0.125, '0.00%'],
    [45657, 'm/d/yy'],
  ])
  // Cells refer to styles by place, so new ones must go behind those already there.
  expect((await readParts(saved))['xl/styles.xml']).toContain('<cellXfs count="6"><xf/>')
})

test('so they are in the older format', () => {
  const book = utils.book_new()
  const date = { t: 'n', v: 45356, z: 'yyyy-mm-dd' }
  utils.book_append_sheet(
    book,
    utils.aoa_to_sheet([
      ['Day', 'Share'],
      [date, { t: 'n', v: 0.5, z: '0%' }],
    ]),
    'Days',
  )
  const file = write(book, { type: 'array', bookType: 'biff8' }) as ArrayBuffer
  let sheet = openSheet(readXls(file).firstSheet)
  expect([sheet.grid.cell(1, 0), sheet.grid.cell(1, 1)]).toEqual(['2024-03-05', '50%'])
  // Row 3 is new and takes the date format of row 2, so the typed date becomes 45357, one day
  // after 45356.
  sheet = setCell(addRow(sheet), 2, 0, '2024-03-06')
  const { data: saved } = saveXls(file, [changesOf(0, sheet) ?? expect.unreachable()])
  expect(read(saved, { type: 'base64', cellNF: true }).Sheets.Days?.A3).toMatchObject({
    v: 45357,
    z: 'yyyy-mm-dd',
  })
})

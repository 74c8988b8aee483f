/*
 * Checks reading, changing and saving of workbooks from end to end, mostly by building a small
 * file in memory, saving changes to it and reading the saved bytes again. Results are compared as
 * the texts that the page shows or as the raw XML of the parts, so that a stray change elsewhere
 * fails too. Changes count rows and columns from 0, while formulas count rows from 1: row 1 and
 * column 1 mean B2. Unless a test brings its own sheet, Sales has the amounts 1234.5, 20 and 30 in
 * B2:B4 and the factor 2 in B5.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { read, utils, write } from '@e965/xlsx'
import { describe, expect, test } from 'vitest'
import { makeWorkbook, readParts, SALES_ROWS } from '#tests/support/workbook.ts'
import { changeReferences, moveFormula } from '../../../../../../../../resources/skills-shared/references.mjs'
import { openArchive } from './archive.ts'
import type { PackedSheet } from './packed-sheet.ts'
import { createRemoval } from './references.ts'
import { unpackSheet } from './unpack-sheet.ts'
import type { ChangedSheet } from './workbook-request.ts'
import { readXls, readXlsSheet, saveXls } from './xls.ts'
import { readRecords, writeXlsCells } from './xls-records.ts'
import { readXlsx, readXlsxSheet, saveXlsx } from './xlsx.ts'

/**
 * Copies the bytes, since a Buffer may be a window on a larger pool, whose `buffer` would bring
 * foreign bytes along.
 */
const bytesOf = (file: Buffer) => new Uint8Array(file).buffer
const SHEET = 'xl/worksheets/sheet1.xml'

/**
 * Goes through the grid, so the tests compare formatted texts, and a place without a cell comes
 * out as an empty text.
 */
function cellsOf(sheet: PackedSheet) {
  const { rowCount, columnCount, cell } = unpackSheet(sheet)
  return Array.from({ length: rowCount }, (_, row) =>
    Array.from({ length: columnCount }, (_, column) => cell(row, column)),
  )
}

const save = async (file: ArrayBuffer, changes: ChangedSheet[]) => (await saveXlsx(file, changes)).data

/**
 * Each cell brings a map for its whole row, so of two cells in one row the later would replace the
 * earlier. Tests that change two cells of a row build their maps by hand.
 */
const valuesOf = (...cells: [row: number, column: number, value: string | number][]) =>
  new Map(cells.map(([row, column, value]) => [row, new Map([[column, value]])]))

test('the values of each sheet in their formats', async () => {
  const file = bytesOf(await makeWorkbook())
  const { firstSheet, ...opened } = await readXlsx(file)
  expect(opened).toEqual({ sheetNames: ['Sales', '2024'], editing: 'all', isSigned: false })
  expect(cellsOf(firstSheet)).toEqual([
    ['Customer', 'Amount', 'Total'],
    ['Harbor & Söhne', '1,234.50', '2469'],
    ['東京', '20.00', '40'],
    ['001', '30.00', '60'],
    ['', '2', '2569'],
  ])
  // The used range of this sheet begins at B3.
  expect(cellsOf(await readXlsxSheet(file, 1))).toEqual([
    ['30', '', 'TRUE'],
    ['', '#DIV/0!', ''],
  ])
})

// The relation to the table is turned into one to comments, which is what sets `hasMore`. One
// sheet becomes a chart sheet, and its name must still be listed, or the indexes of the sheets
// behind it would shift.
test('a sheet says that it has more than cells, and one may be a chart alone', async () => {
  const rels = 'xl/worksheets/_rels/sheet1.xml.rels'
  const book = 'xl/_rels/workbook.xml.rels'
  const parts = await readParts(await makeWorkbook())
  const file = bytesOf(
    await makeWorkbook({
      [rels]: parts[rels]?.replace('/table"', '/comments"') ?? '',
      [book]: parts[book]?.replace('worksheet" Target="/xl', 'chartsheet" Target="/xl') ?? '',
    }),
  )
  const { firstSheet, sheetNames } = await readXlsx(file)
  expect([sheetNames, firstSheet.hasMore]).toEqual([['Sales', '2024'], true])
  expect((await readXlsx(bytesOf(await makeWorkbook()))).firstSheet.hasMore).toBe(false)
})

// The second cell is the last one that a sheet can have, column 16384 of row 1048576. The third
// lies in a row far beyond that and is expected to be dropped, so two cells are packed and the
// grid does not grow to four billion rows.
test('two cells far apart do not fill the space between them', async () => {
  const far = `<worksheet><sheetData><row r="1"><c r="A1"><v>1</v></c></row><row r="1048576"><c r="XFD1048576"><v>2</v></c></row><row r="4000000000"><c><v>3</v></c></row></sheetData></worksheet>`
  const { firstSheet } = await readXlsx(bytesOf(await makeWorkbook({ [SHEET]: far })))
  const { rowCount, columnCount, cell } = unpackSheet(firstSheet)
  expect([rowCount, columnCount, cell(1048575, 16383)]).toEqual([1048576, 16384, '2'])
  expect(firstSheet.columns.length).toBe(2)
})

// Five MB of spaces shrink to less than 10,000 bytes, so the size of the file tells nothing. The
// limit of 4 MB applies to what comes out, and the refusal comes with reading the part, not with
// opening the archive.
test('a small workbook that unpacks to a huge one is refused', async () => {
  const bomb = bytesOf(await makeWorkbook({ [SHEET]: ' '.repeat(5 * 1024 * 1024) }))
  expect(bomb.byteLength).toBeLessThan(10_000)
  const archive = await openArchive(bomb, 4 * 1024 * 1024)
  await expect(archive.read(SHEET)).rejects.toThrow('more than 4 MB')
})

// With B2 at 99.5, C2 becomes 99.5 * 2 = 199 and the sum in C5 becomes 199 + 40 + 60 = 299. The
// other changes are texts that are easily spoiled: one that needs escaping, one with leading
// zeros, and one that looks like a number and ends with a space. The last stands in E7, so a new
// row is added and the used range grows to it.
test('saving changes the cells that were changed, what depends on them, and nothing else', async () => {
  const file = await makeWorkbook()
  const changes = valuesOf([1, 1, 99.5], [2, 0, '<大阪>'], [3, 0, '002'], [6, 4, '1e5 '])
  const saved = await readParts(await save(bytesOf(file), [{ index: 0, values: changes, deletedRows: [] }]))
  const before = await readParts(file)
  const inline = (text: string) => `t="inlineStr"><is><t xml:space="preserve">${text}</t></is></c>`
  const rows = SALES_ROWS.join('')
    .replace('<v>1234.5</v>', '<v>99.5</v>')
    .replace('<v>2469</v>', '<v>199</v>')
    .replace('<v>2569</v>', '<v>299</v>')
    .replace('t="s"><v>4</v></c>', inline('&lt;大阪&gt;'))
    .replace('t="inlineStr"><is><t>001</t></is></c>', inline('002'))
    .concat(`<row r="7"><c r="E7" ${inline('1e5 ')}</row>`)
  expect(saved).toEqual({
    ...before,
    [SHEET]: before[SHEET]?.replace(SALES_ROWS.join(''), rows).replace('A1:C5', 'A1:E7'),
    // The program that opens it next is to calculate anew.
    'xl/workbook.xml': before['xl/workbook.xml']?.replace('calcId="191029"', 'fullCalcOnLoad="1"'),
  })
  // The comparison of objects above does not look at the order of keys, so the order of the parts
  // in the archive is compared here.
  expect(Object.keys(saved)).toEqual(Object.keys(before))
})

/**
 * Puts each formula, given as the XML inside its cell, into column A from row 20 on, well below
 * the table and its sum. A formula can therefore name another by its place: the first is A20, the
 * second A21.
 */
const withFormulas = async (...formulas: string[]) => {
  const cells = formulas.map(
    (formula, row) => `<row r="${row + 20}"><c r="A${row + 20}">${formula}</c></row>`,
  )
  const sheet = (await readParts(await makeWorkbook()))[SHEET] ?? ''
  return bytesOf(
    await makeWorkbook({ [SHEET]: sheet.replace('</sheetData>', `${cells.join('')}</sheetData>`) }),
  )
}
/** What the formulas of `withFormulas` have come to, from row 20 on. */
async function resultsOf(saved: string) {
  // Reads the saved file anew rather than the returned results, so a result that was calculated
  // but not written would show. The slice leaves out rows 1 to 19.
  const sheet = cellsOf((await readXlsx(bytesOf(Buffer.from(saved, 'base64')))).firstSheet)
  return sheet.slice(19).map(([cell]) => cell)
}

// After the change B2:B4 hold 1000, 20 and 30, so the first case is 1050 * 2 = 2100. A fraction as
// an index is cut: ROW()/8 in row 20 is 2.5, which picks the second place. ROW()*9 is 180, an
// empty row. An expected 7 means that the stored result stays, since nothing the formula reads has
// changed; an expected formula means that a changed cell reaches it but it cannot be calculated
// here.
test.each([
  ['SUM(Sales[Amount])*Factor', '2100'],
  ["SUM('Sales:2024'!B2)", '1000'],
  ['SUM(B2:INDEX(B:B,4))', '1050'],
  ['SUM(OFFSET(B1,1,0,COUNT(B2:B3),1))', '1020'],
  ['OFFSET(B1,-1,0)', '#REF!'],
  ['IF(B2>999,"much","little")', 'much'],
  ['IF(B2=5,1,)', '0'],
  // The formula stands in row 20.
  ['INDEX(B2:B4,ROW()/8)', '20'],
  ['INDEX(B2:B4,ROW()-21)', '#VALUE!'],
  ['INDEX(B:C,1,3)', '#REF!'],
  ['IF(INDEX(B:B,ROW()*9)="","free",B2)', 'free'],
  ['CHOOSE(ROW()/8,B2,"second")', 'second'],
  ['HLOOKUP(B2,B2:C4,ROW()/8,FALSE)', '20'],
  // Lists of results are not calculated here.
  ['SUMPRODUCT(ABS(B2:B4))', '=SUMPRODUCT(ABS(B2:B4))'],
  // Where one cell belongs, a column stands for the one in the formula's row.
  ['ABS(B2:B30)', '0'],
  ['ABS(B2:B4)', '=ABS(B2:B4)'],
  // An error elsewhere in the table does not matter to a lookup.
  ['VLOOKUP(1000,B2:D30,1,FALSE)', '1000'],
  ['B2/0', '#DIV/0!'],
  ['AND(A2:B2)', 'TRUE'],
  // TODAY() is calculated anew: the day is another one than when the file was saved.
  ['TODAY()-TODAY()', '0'],
  ['DATEDIF(TODAY()-400,TODAY(),"y")', '1'],
  ['DATEDIF(TODAY()+0.5,TODAY(),"d")', '0'],
  // What cannot be calculated here has no result, rather than an old one.
  ['GAMMA(B2)', '=GAMMA(B2)'],
  ['"1,5"*B2', '="1,5"*B2'],
  ['GAMMA(B3)', '7'],
  ['[1]!Rate*B3', '7'],
  ['_xlfn.LET(_xlpm.a,B3,_xlpm.a+1)', '7'],
  ['_xlfn.LET(_xlpm.a,B2,_xlpm.a+1)', '=LET(_xlpm.a,B2,_xlpm.a+1)'],
])('once an amount is 1000, %s is %s', async (formula, expected) => {
  // The stored 7 is no true result of these formulas, which tells a kept result from a calculated
  // one.
  const file = await withFormulas(`<f>${formula.replace('>', '&gt;')}</f><v>7</v>`)
  const saved = await save(file, [{ index: 0, values: valuesOf([1, 1, 1000]), deletedRows: [] }])
  expect(await resultsOf(saved)).toEqual([expected])
})

// YEARFRAC is not calculated here. The age in A20 reads B3, which stays, so its 7 may stand
// although the day is another one. The age in A21 reads the changed B2 and loses its result, and
// with it goes the total over both, while the total over A20 alone keeps its 7.
test('ages keep their results and totals, unless something else than the day has changed for them', async () => {
  const file = await withFormulas(
    '<f>YEARFRAC(B3,TODAY())</f><v>7</v>',
    '<f>YEARFRAC(B2,TODAY())</f><v>8</v>',
    '<f>SUM(A20)</f><v>7</v>',
    '<f>SUM(A20:A21)</f><v>15</v>',
  )
  const saved = await save(file, [{ index: 0, values: valuesOf([1, 1, 1000]), deletedRows: [] }])
  expect(await resultsOf(saved)).toEqual(['7', '=YEARFRAC(B2,TODAY())', '7', '=SUM(A20:A21)'])
})

// Rows 20 to 1219 each add 1 to the row below. Row 619 starts anew from B2, so with 1000 the upper
// half runs from 1600 down to 1001. Row 1219 counts from B3, which stays 20, so the lower half
// keeps 620 down to 21. The text made of A620 thus keeps its 620 as well.
test('formulas of a long column that each need the one below keep their results, and so do texts made of them', async () => {
  const [start, length] = [20, 1200]
  const balances = Array.from({ length }, (_, index) => {
    // The lower half counts from an amount that stays, the upper half from the one that changes.
    const below = { [length / 2 - 1]: 'B2', [length - 1]: 'B3' }[index] ?? `A${start + index + 1}`
    return `<f>${below}+1</f><v>${20 + length - index}</v>`
  })
  const words = `<f>TEXT(A${start + length / 2},"0")</f><v>620</v>`
  const file = await withFormulas(...balances, words)
  const saved = await save(file, [{ index: 0, values: valuesOf([1, 1, 1000]), deletedRows: [] }])
  const half = (first: number) => Array.from({ length: length / 2 }, (_, index) => String(first - index))
  expect(await resultsOf(saved)).toEqual([...half(1600), ...half(620), '620'])
})

// The lowest row of a month reads the top row of the month before: index 239 is the end of the
// second month and names A20, the top of the first. Each month adds 120, so the tops are 1120,
// 1240 and so on up to 2440. The order of calculation therefore jumps back and forth instead of
// following the rows.
test('a dozen months, each with its newest row on top, begin with the end of the month before', async () => {
  const [start, length, months] = [20, 120, 12]
  const balances = Array.from({ length: length * months }, (_, index) => {
    const isLast = index % length === length - 1
    const below = isLast
      ? index < length
        ? 'B2'
        : `A${start + index - 2 * length + 1}`
      : `A${start + index + 1}`
    return `<f>${below}+1</f><v>0</v>`
  })
  const saved = await save(await withFormulas(...balances), [
    { index: 0, values: valuesOf([1, 1, 1000]), deletedRows: [] },
  ])
  const month = (first: number) => Array.from({ length }, (_, index) => String(first - index))
  expect(await resultsOf(saved)).toEqual(
    Array.from({ length: months }, (_, index) => month(1000 + length * (index + 1))).flat(),
  )
})

const LAST = 20_000
// In the cash book A119 is 1000 and each row below adds 1, so A200 is 1081, which A20 shows. In
// the second case B3 is 20, so the branch that names the next row is left out; taken along, it
// would make a circle of each pair of rows. In the third the text doubles from 4 characters in row
// 20: 16 in row 22, and 32768 in row 33, one more than a cell can hold. The error then passes down
// to the last row.
test.each([
  [
    'the ends of months stand beside the upper rows of a cash book',
    (row: number) => (row < 119 ? `A${(row - 19) * 200}` : row === 119 ? 'B2' : `A${row - 1}+1`),
    { 20: '1081', 118: '20681', 119: '1000', [LAST]: '20881' },
  ],
  [
    'what a switch leaves out needs them in turn',
    (row: number) => (row === 20 ? 'B2+1' : `IF(B3=5,A${row + 1},A${row - 1})+1`),
    { 20: '1001', 9000: '9981', [LAST]: '20981' },
  ],
  [
    'texts are longer than a cell can hold',
    (row: number) => (row === 20 ? 'B2&amp;""' : `A${row - 1}&amp;A${row - 1}`),
    { 22: '1000'.repeat(4), 33: '#VALUE!', [LAST]: '#VALUE!' },
  ],
])('formulas that need thousands of others have their results, also where %s', async (_, write, expected) => {
  const formulas = Array.from({ length: LAST - 19 }, (_, index) => `<f>${write(index + 20)}</f><v>7</v>`)
  const saved = await save(await withFormulas(...formulas), [
    { index: 0, values: valuesOf([1, 1, 1000]), deletedRows: [] },
  ])
  const results = await resultsOf(saved)
  // Only the rows named in the case are compared, with row 20 at index 0.
  expect(Object.fromEntries(Object.keys(expected).map((row) => [row, results[Number(row) - 20]]))).toEqual(
    expected,
  )
})

// The name Factor is pointed at A2, and A1 holds nothing but that name. A3000 reads B1, which
// becomes 1000, and the 2998 rows from A2999 up to A2 add 1 each, so A2 and with it A1 come to
// 3998.
test('a formula with a name has a new result, also where that stands for a cell that needs thousands of others', async () => {
  const cells = Array.from({ length: 3000 }, (_, row) => {
    const formula = row ? (row === 2999 ? 'B1' : `A${row + 2}+1`) : 'Factor'
    return `<row r="${row + 1}"><c r="A${row + 1}"><f>${formula}</f><v>7</v></c></row>`
  })
  const book = (await readParts(await makeWorkbook()))['xl/workbook.xml'] ?? ''
  const file = await makeWorkbook({
    [SHEET]: `<worksheet><sheetData>${cells.join('')}</sheetData></worksheet>`,
    'xl/workbook.xml': book.replace('Sales!$B$5', 'Sales!$A$2'),
  })
  const saved = await save(bytesOf(file), [{ index: 0, values: valuesOf([0, 1, 1000]), deletedRows: [] }])
  const { firstSheet } = await readXlsx(bytesOf(Buffer.from(saved, 'base64')))
  expect(unpackSheet(firstSheet).cell(0, 0)).toBe('3998')
})

// A formula that reads itself is tried with its stored result, which stays if the same comes out.
// With B2 at 990 the bonus in A24 is 0.1 * (990 - 90) = 90 again. With B2 at -1 it would be -9.1,
// so the formula stands without a result. A22 then takes the branch that does not read itself and
// is an empty text, while A23 reads itself in its condition and comes to something else than
// before.
test('a formula that reads itself keeps its result as long as that leads to the same again', async () => {
  const stamp = (row: number) => `IF(B${row}>0,IF(A20&lt;&gt;"",A20,NOW()),"")`
  const formulas = [
    [stamp(3), '45002.5'],
    ['TEXT(A20,"yyyy")', '2023'],
    [stamp(2).replaceAll('A20', 'A22'), '45002.5'],
    ['IF(AND(B2>0,A23=""),NOW(),IF(B2>0,A23,""))', '45002.5'],
    ['IF(TODAY()>0,0.1*(B2-A24),0)', '90'],
  ]
  const file = await withFormulas(...formulas.map(([formula, result]) => `<f>${formula}</f><v>${result}</v>`))
  const change = (value: number) =>
    save(file, [{ index: 0, values: valuesOf([1, 1, value]), deletedRows: [] }])
  const kept = ['45002.5', '2023']
  expect(await resultsOf(await change(990))).toEqual([...kept, '45002.5', '45002.5', '90'])
  const [, , , emptied, bonus] = formulas.map(([formula]) => `=${formula}`)
  expect(await resultsOf(await change(-1))).toEqual([...kept, '', emptied, bonus])
})

// A21 covers A20, which is itself a subtotal of 1000 + 20 = 1020. Leaving it out gives 1000 + 20 +
// 30 = 1050; counting it would give 2070.
test('a grand total does not count the subtotals above it', async () => {
  const file = await withFormulas(
    '<f>SUBTOTAL(9,B2:B3)</f><v>7</v>',
    '<f>SUBTOTAL(109,B2:B4,A20)</f><v>7</v>',
  )
  const saved = await save(file, [{ index: 0, values: valuesOf([1, 1, 1000]), deletedRows: [] }])
  expect(await resultsOf(saved)).toEqual(['1020', '1050'])
})

// The first three cases must be taken for files that nobody has calculated: B1 becomes 2 * 2 = 4,
// and GAMMA, which is not calculated here, stands as its formula. The last case also asks for a
// calculation on loading, yet its zeros are kept, so that setting alone does not decide.
test.each([
  ['left out', 'calcId="191029"', '<v/>', ['2', '4', '=GAMMA(A1)']],
  ['stored as 0', 'calcId="124519" fullCalcOnLoad="1"', '<v>0</v>', ['2', '4', '=GAMMA(A1)']],
  ['stored as 0.0', '', '<v>0.0</v>', ['2', '4', '=GAMMA(A1)']],
  ['really 0', 'calcId="191029" fullCalcOnLoad="1"', '<v>0</v>', ['2', '0', '0']],
])('formulas are calculated before they are shown if nobody has done so: results %s', async (...given) => {
  const [, settings, result, expected] = given
  const cells = `<c r="A1"><v>2</v></c><c r="B1"><f>A1*2</f>${result}</c><c r="C1"><f>GAMMA(A1)</f>${result}</c>`
  // This rule holds a formula and a 5 outside the cells, which must not pass for a sign that the
  // cells have been calculated.
  const rules = '<extLst><ext><xm:f>A1&gt;1</xm:f><v>5</v></ext></extLst>'
  const book = (await readParts(await makeWorkbook()))['xl/workbook.xml'] ?? ''
  const file = await makeWorkbook({
    [SHEET]: `<worksheet><sheetData><row r="1">${cells}</row></sheetData>${rules}</worksheet>`,
    'xl/workbook.xml': book.replace('calcId="191029"', settings),
  })
  expect(cellsOf((await readXlsx(bytesOf(file))).firstSheet)).toEqual([expected])
  expect(cellsOf(await readXlsxSheet(bytesOf(file), 0))).toEqual([expected])
})

// B1 has an empty value of type `str`, which is a result, and COUNTA counts it as 1. D1 has the
// same formula but no value at all, so it is shown as its formula. The change in A1 concerns none
// of them, so all three have to look the same after saving.
test('an empty text is a result, which stays, and so do the totals over it', async () => {
  const cells = [
    '<c r="A1"><v>1</v></c>',
    '<c r="B1" t="str"><f>REPT("x",0)</f><v/></c>',
    '<c r="C1"><f>COUNTA(B1)</f><v>1</v></c>',
    '<c r="D1"><f>REPT("x",0)</f></c>',
  ]
  const sheet = `<worksheet><sheetData><row r="1">${cells.join('')}</row></sheetData></worksheet>`
  const file = bytesOf(await makeWorkbook({ [SHEET]: sheet }))
  expect(cellsOf((await readXlsx(file)).firstSheet)).toEqual([['1', '', '1', '=REPT("x",0)']])
  const saved = await save(file, [{ index: 0, values: valuesOf([0, 0, 2]), deletedRows: [] }])
  const { firstSheet } = await readXlsx(bytesOf(Buffer.from(saved, 'base64')))
  expect(cellsOf(firstSheet)).toEqual([['2', '', '1', '=REPT("x",0)']])
})

// Row 2 with 1234.5 goes, so the sums fall from 1284.5 to 20 + 30 = 50. The formulas move up to
// rows 19 to 23, hence the slice at 18. GAMMA reads the same amount of 30 as before and keeps its
// 7, and the ROW formula, now in row 23, comes to 3.
test('a total counts neither rows that are gone nor what it never counted', async () => {
  const file = await withFormulas(
    '<f>SUM(B2:B4)</f><v>1284.5</v>',
    '<f>GAMMA(B4)</f><v>7</v>',
    '<f>SUM(Sales[Amount])</f><v>1284.5</v>',
    '<f>Factor*2</f><v>7</v>',
    '<f>ROW()-20</f><v>4</v>',
  )
  const { data, results } = await saveXlsx(file, [{ index: 0, values: new Map(), deletedRows: [1] }])
  const saved = cellsOf((await readXlsx(bytesOf(Buffer.from(data, 'base64')))).firstSheet)
  expect(saved.slice(18).map(([cell]) => cell)).toEqual(['50', '7', '50', '4', '3'])
  // Results are given by the rows as they are after the deletion: row 19 is index 18. The changes
  // that go in count rows as before it.
  expect(results.get(0)?.get(18)).toEqual(new Map([[0, 50]]))
})

test('what is put below a table belongs to it, unless something stands there', async () => {
  // Without the row of the sum, the place right below the table in A1:C4 is free.
  const sheet = (await readParts(await makeWorkbook()))[SHEET]?.replace(SALES_ROWS[4] ?? '', '') ?? ''
  const free = bytesOf(await makeWorkbook({ [SHEET]: sheet }))
  const tableOf = async (file: ArrayBuffer, ...cells: Parameters<typeof valuesOf>) =>
    (await readParts(await save(file, [{ index: 0, values: valuesOf(...cells), deletedRows: [] }])))[
      'xl/tables/table1.xml'
    ]?.match(/ref="[^"]*/g)
  // Rows 5 and 6 follow the table without a gap and join it. The note in row 8 does not, since row
  // 7 is empty. The range stands twice in the part, for the table and for its filter, and both
  // must agree.
  expect(await tableOf(free, [4, 0, 'Li'], [5, 1, 3], [7, 0, 'Note'])).toEqual(Array(2).fill('ref="A1:C6'))
  // Column D lies beside the table, so a value there does not make it grow. In the last case row 5
  // already holds the sum, and what is typed into that row stays outside the table.
  expect(await tableOf(free, [4, 3, 'beside'])).toEqual(Array(2).fill('ref="A1:C4'))
  expect(await tableOf(bytesOf(await makeWorkbook()), [4, 0, 'Sum'])).toEqual(Array(2).fill('ref="A1:C4'))
})

// The signature hangs on a chain: the root relations name an origin, whose own relations name the
// signature. After saving, all of these parts and the relation to the origin must be gone, so that
// the file has the same parts as one that never was signed.
test('a signature, which a change ends, is told of and leaves the file', async () => {
  const plain = await readParts(await makeWorkbook())
  const relation =
    '<Relationship Id="s" Type="http://x/digital-signature/origin" Target="_xmlsignatures/origin.sigs"/>'
  const file = bytesOf(
    await makeWorkbook({
      '_rels/.rels': plain['_rels/.rels']?.replace('</Rel', `${relation}</Rel`) ?? '',
      '_xmlsignatures/origin.sigs': '',
      '_xmlsignatures/_rels/origin.sigs.rels': `<Relationships>${relation.replaceAll('origin', 'signature').replace('_xmlsignatures/signature.sigs', 'sig1.xml')}</Relationships>`,
      '_xmlsignatures/sig1.xml': '<Signature/>',
    }),
  )
  expect((await readXlsx(file)).isSigned).toBe(true)
  const saved = await readParts(
    await save(file, [{ index: 0, values: valuesOf([1, 1, 5]), deletedRows: [] }]),
  )
  expect(Object.keys(saved)).toEqual(Object.keys(plain))
  expect(saved['_rels/.rels']).toBe(plain['_rels/.rels'])
})

// C2 holds the text of a formula that C3 and C4 share with it. Typing 5 over C2 would take that
// text away, so it has to be written out for the others, moved to their own rows.
test('the others keep the formula of a cell that is changed', async () => {
  const changes = [{ index: 0, values: valuesOf([1, 2, 5]), deletedRows: [] }]
  const saved = await readParts(await save(bytesOf(await makeWorkbook()), changes))
  expect(saved[SHEET]).toContain('<c r="C2"><v>5</v></c>')
  expect(saved[SHEET]).toContain('<f>B3*$B$5</f>')
  // C2 is no formula any more, so the `calcChain` part, which lists it as one, is left out.
  expect(Object.values(saved).join()).not.toContain('calcChain')
})

// The formula is made to fill C2:C4 as one. Row index 3 is C4, inside that area, and the whole
// save is refused with the row as a user counts it.
test('a formula that stands for several cells is not replaced in one of them', async () => {
  const [, second = ''] = SALES_ROWS
  const many = second.replace('t="shared" ref="C2:C4" si="0"', 't="array" ref="C2:C4"')
  const sheet = (await readParts(await makeWorkbook()))[SHEET]?.replace(second, many) ?? ''
  const file = bytesOf(await makeWorkbook({ [SHEET]: sheet }))
  const type = (row: number) => save(file, [{ index: 0, values: valuesOf([row, 2, 5]), deletedRows: [] }])
  await expect(type(3)).rejects.toThrow('row 4 stands for several cells')
  // C5 lies outside the area. There is no assertion, since a refusal would fail the test by
  // itself.
  await type(4)
})

// Amount takes the name Total while the old Total becomes another text. Renamed one after the
// other, the first reference would go from Amount to Total and on to the new text. The column of
// the table Other has the same name but must stay.
test('the names of table columns follow their cells, also into the place of each other', async () => {
  const heads = new Map([
    [
      0,
      new Map([
        [1, 'Total'],
        [2, 'Sum <€>'],
      ]),
    ],
  ])
  const formula =
    '<row r="9"><c r="A9"><f>SUM(Sales[Amount])-SUM(Sales[[#All],[Total]])+SUM(Other[Total])</f><v>1</v></c></row></sheetData>'
  const file = await makeWorkbook()
  const sheet = (await readParts(file))[SHEET]?.replace('</sheetData>', formula) ?? ''
  const changes = [{ index: 0, values: heads, deletedRows: [] }]
  const saved = await readParts(await save(bytesOf(await makeWorkbook({ [SHEET]: sheet })), changes))
  expect(saved['xl/tables/table1.xml']).toContain(
    '<tableColumn id="2" name="Total"/><tableColumn id="3" name="Sum &lt;€&gt;"/>',
  )
  expect(saved[SHEET]).toContain(
    '<f>SUM(Sales[Total])-SUM(Sales[[#All],[Sum &lt;€&gt;]])+SUM(Other[Total])</f>',
  )
})

// Index 2 is row 3. The value for row index 4 is meant for B5 as the file was read, and lands in
// B4 once the row is gone. The factor moves along with it, so the formulas name $B$4.
test('of a deleted row nothing is left that names it, and all else still means the same cells', async () => {
  const changes = [{ index: 0, values: valuesOf([4, 1, 3]), deletedRows: [2] }]
  const file = await save(bytesOf(await makeWorkbook()), changes)
  const saved = await readParts(file)
  expect(saved[SHEET]).toContain('<mergeCells><mergeCell ref="D3:E4"/></mergeCells>')
  expect(saved[SHEET]).toContain('sqref="B2:B3"')
  expect(saved[SHEET]).toContain('<formula>B2&gt;$B$4</formula>')
  expect(saved['xl/workbook.xml']).toContain('Sales!$B$4<')
  expect(saved['xl/tables/table1.xml']).toContain('ref="A1:C3"')
  // Another library reads the saved file here, so that a mistake shared by our reading and writing
  // would still show.
  const { Sales, 2024: other } = read(file, { type: 'base64' }).Sheets
  expect([Sales?.A3?.v, Sales?.C2?.f, Sales?.C3?.f, Sales?.B4?.v, Sales?.C4?.f, Sales?.A5]).toEqual([
    '001',
    'B2*$B$4',
    'B3*$B$4',
    3,
    'SUM(C2:C3)',
    undefined,
  ])
  // The reference to Sales moves up with its row. The B4 without a sheet name belongs to the sheet
  // 2024, which loses no row.
  expect(other?.B3?.f).toBe('Sales!B3+B4')
})

// Row 3 is deleted. The rule for F3 alone has no cell left and must go, while F2:F5 F9 becomes
// F2:F4 F8. The sparkline in F3 goes as well, and with it the whole extension around it, since an
// empty group would be left.
test('formulas for several cells, pivot tables and what newer programs add move up with their rows', async () => {
  const xm = (name: string, area: string) =>
    `<x14:${name}><xm:f>Sales!B4</xm:f><xm:sqref>${area}</xm:sqref></x14:${name}>`
  const extension = (rules: string, lines: string) =>
    `<extLst><ext uri="1"><x14:dataValidations>${rules}</x14:dataValidations></ext>${lines}</extLst></worksheet>`
  const lines = `<ext uri="2"><x14:sparklineGroups><x14:sparklineGroup><x14:colorSeries/><x14:sparklines>${xm('sparkline', 'F3')}</x14:sparklines></x14:sparklineGroup></x14:sparklineGroups></ext>`
  const many = (row: number, area: string) =>
    `<row r="${row}"><c r="A${row}"><f t="array" ref="${area}">B1:B2*2</f><v>1</v></c></row>`
  const before = (await readParts(await makeWorkbook()))[SHEET] ?? ''
  const rels = 'xl/worksheets/_rels/sheet1.xml.rels'
  const relation = `<Relationship Id="p" Type="http://x/pivotTable" Target="/xl/pivotTables/pivotTable1.xml"/>`
  const source = (area: string) => `<p><worksheetSource ref="${area}" sheet="Sales"/></p>`
  const pivot = (area: string) => `<p><location ref="${area}"/><autoFilter ref="A1"/></p>`
  const file = await makeWorkbook({
    [SHEET]: before
      .replace('</sheetData>', `${many(9, 'A9:A10')}</sheetData>`)
      .replace(
        '</worksheet>',
        extension(xm('dataValidation', 'F3') + xm('dataValidation', 'F2:F5 F9'), lines),
      ),
    [rels]: (await readParts(await makeWorkbook()))[rels]?.replace('</Rel', `${relation}</Rel`) ?? '',
    'xl/pivotTables/pivotTable1.xml': pivot('H8:I11'),
    'xl/pivotCache/pivotCacheDefinition1.xml': source('A1:C5'),
  })
  const changes = [{ index: 0, values: new Map(), deletedRows: [2] }]
  const saved = await readParts(await save(bytesOf(file), changes))
  // The array formula moves from A9:A10 to A8:A9, but its text stays, since B1:B2 lies above the
  // deleted row.
  expect(saved[SHEET]).toContain(many(8, 'A8:A9'))
  const left = xm('dataValidation', 'F2:F4 F8').replace('B4', 'B3')
  expect(saved[SHEET]).toContain(extension(left, ''))
  expect(saved['xl/pivotTables/pivotTable1.xml']).toBe(pivot('H7:I10'))
  // The source of a pivot table names its sheet in an attribute, not in the reference, so A1:C5
  // has to be shortened to A1:C4 by way of that name.
  expect(saved['xl/pivotCache/pivotCacheDefinition1.xml']).toBe(source('A1:C4'))
})

describe('the older format', () => {
  // These 12,000 characters take 24,000 bytes in UTF-16, more than the 8,224 that one record of
  // this format can hold.
  const long = '長い'.repeat(6000)
  const makeXls = (bookSST: boolean) => {
    const book = utils.book_new()
    const rows = [['Name', 'Amount'], ['Harbor', 12.5, true], [], ['Total', { t: 'n', v: 1, z: '0.00%' }]]
    utils.book_append_sheet(book, utils.aoa_to_sheet(rows), 'Sales')
    utils.book_append_sheet(book, utils.aoa_to_sheet([['other']]), '2024')
    return write(book, { type: 'array', bookType: 'biff8', bookSST }) as ArrayBuffer
  }

  test.each([true, false])('keeps its format and all other cells (texts in a list: %s)', (bookSST) => {
    const file = makeXls(bookSST)
    const { firstSheet, ...opened } = readXls(file)
    expect(opened).toEqual({ sheetNames: ['Sales', '2024'], editing: 'cells', isSigned: false })
    expect(cellsOf(firstSheet)[1]).toEqual(['Harbor', '12.5', 'TRUE'])
    const changes = new Map<number, Map<number, string | number>>([
      [
        0,
        new Map([
          [0, long],
          [5, 'new'],
        ]),
      ],
      [1, new Map([[1, 13]])],
      [2, new Map([[1, '漢字']])],
      [9, new Map([[0, 'end']])],
    ])
    // The changes reach row index 9 and column index 5, beyond the used range, so the grid grows
    // to 10 rows of 6 columns with blanks between. The empty text for the second sheet takes away
    // its one cell, which leaves no rows at all.
    const saved = saveXls(file, [
      { index: 0, values: changes, deletedRows: [] },
      { index: 1, values: valuesOf([0, 0, '']), deletedRows: [] },
    ]).data
    const bytes = bytesOf(Buffer.from(saved, 'base64'))
    // These two bytes begin the container of the older format, so the file has not been turned
    // into the newer one.
    expect(new Uint8Array(bytes).subarray(0, 2)).toEqual(new Uint8Array([0xd0, 0xcf]))
    expect(cellsOf(readXls(bytes).firstSheet)).toEqual([
      [long, 'Amount', '', '', '', 'new'],
      ['Harbor', '13', 'TRUE', '', '', ''],
      ['', '漢字', '', '', '', ''],
      ['Total', '100.00%', '', '', '', ''],
      ...Array(5).fill(Array(6).fill('')),
      ['end', '', '', '', '', ''],
    ])
    // The page shows 1 as 100.00%, and the other library confirms that the format itself is still
    // in the file.
    expect(read(saved, { type: 'base64', cellNF: true }).Sheets.Sales?.B4?.z).toBe('0.00%')
    expect(readXlsSheet(bytes, 1).rowCount).toBe(0)
  })

  test('what depends on a change is calculated, or has no result', () => {
    const file = bytesOf(readFileSync(join(import.meta.dirname, 'formulas.xls')))
    const { data, results } = saveXls(file, [{ index: 0, values: valuesOf([0, 0, 5]), deletedRows: [] }])
    const expected = ['5', '2', '7', 'much', '#DIV/0!', 'TRUE', '=GAMMALN(A1)', '0']
    const { firstSheet } = readXls(bytesOf(Buffer.from(data, 'base64')))
    expect(cellsOf(firstSheet).map(([cell]) => cell)).toEqual([...expected, ''])
    // An empty cell has a format as well.
    expect(unpackSheet(firstSheet).format(8, 0).read('5')).toBe(0.05)
    // Only results that differ from the stored ones are returned. The rows with 2, #DIV/0! and 0
    // come out as before and are missing here, and so is the typed cell itself.
    expect([...(results.get(0)?.keys() ?? [])]).toEqual([2, 3, 5, 6])

    // Emptying a cell is a change like any other: the third row, 7 with A1 at 5, comes to 2
    // without it.
    const emptied = saveXls(file, [{ index: 0, values: valuesOf([0, 0, '']), deletedRows: [] }])
    expect(emptied.results.get(0)?.get(2)?.get(0)).toBe(2)
  })

  // The other file cannot be asked, so its value counts as unchanged. A2 keeps its stored 7,
  // whereas A3 also reads the changed A1 and is left with its formula.
  test('a sheet of another file is none of this one, and a name may stand for a number', () => {
    const file = bytesOf(readFileSync(join(import.meta.dirname, 'links.xls')))
    const { data } = saveXls(file, [{ index: 0, values: valuesOf([0, 0, 5]), deletedRows: [] }])
    const { firstSheet } = readXls(bytesOf(Buffer.from(data, 'base64')))
    // A2 is Sheet1!A1 of the other file, A3 that cell times the A1 of this sheet, and A4 is 3 times this A1.
    expect(cellsOf(firstSheet)).toEqual([['5'], ['7'], ['=Sheet1!A1*A1'], ['15']])
  })

  test('the last record of a cell counts, and so it is the one that changes', () => {
    // Builds records as the format has them: type and length in two bytes each, low byte first,
    // then the data. The high byte of the length is fixed at 0, so the data has to be shorter than
    // 256 bytes.
    const stream = (...records: [type: number, ...data: number[]][]) =>
      Uint8Array.from(records.flatMap(([type, ...data]) => [type & 255, type >> 8, data.length, 0, ...data]))
    const start = [0, 6, 5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0]
    const empty: [number, ...number[]] = [0x201, 1, 0, 2, 0, 15, 0]
    const full: [number, ...number[]] = [0x27e, 1, 0, 2, 0, 16, 0, 6, 0, 0, 0]
    const sheet = stream([0x809, ...start], empty, full, [0x0a])
    // 37 is where the sheet begins in the joined stream: 20 bytes for the first record, 13 for the
    // one that names the sheet and 4 for the end.
    const book = stream([0x809, ...start], [0x85, 37, 0, 0, 0, 0, 0, 1, 0, 65], [0x0a])
    const changed = writeXlsCells(Uint8Array.from([...book, ...sheet]), [
      { index: 0, values: valuesOf([1, 2, 9]), deletedRows: [] },
    ])
    const cells = readRecords(changed).filter(({ type }) => [0x201, 0x27e, 0x203].includes(type))
    // One record must be left for the cell. It has the style 16 of the last record, not the 15 of
    // the blank one before it, and the new value 9.
    expect(cells.map(({ type, data }) => [type, data.getUint16(4, true), data.getFloat64(6, true)])).toEqual([
      [0x203, 16, 9],
    ])
  })

  // The change is made in the last of 60,000 rows, so the whole stream has to be read and written
  // to get there.
  test('a sheet of any length can be saved', () => {
    const book = utils.book_new()
    utils.book_append_sheet(
      book,
      utils.aoa_to_sheet(Array.from({ length: 60_000 }, (_, row) => [row, 'a', row])),
    )
    const file = write(book, { type: 'array', bookType: 'biff8' }) as ArrayBuffer
    const saved = saveXls(file, [{ index: 0, values: valuesOf([59_999, 1, 'b']), deletedRows: [] }]).data
    const { firstSheet } = readXls(bytesOf(Buffer.from(saved, 'base64')))
    expect(cellsOf(firstSheet).at(-1)).toEqual(['59999', 'b', '59999'])
  })

  // The characters 姓名 in a Chinese encoding of two bytes each, which is not valid UTF-8, so the
  // reader has to find out the encoding.
  const chinese = Buffer.from('d0d5c3fb', 'hex')
  test.each([
    ['a table', Buffer.from('<html><table><tr><td>姓名</td><td>1</td></tr></table></html>')],
    [
      'a table of 1995',
      Buffer.concat([Buffer.from('<table><tr><td>'), chinese, Buffer.from('</td><td>1</td></table>')]),
    ],
    ['a text with tabs', Buffer.concat([chinese, Buffer.from('\t1\n')])],
  ])('%s that only has its ending can be read', (_kind, file) => {
    const { editing, firstSheet } = readXls(bytesOf(file))
    // Such files are open for reading alone, since they are not in the format that their ending
    // promises.
    expect([editing, cellsOf(firstSheet)]).toEqual(['none', [['姓名', '1']]])
  })

  test('a workbook of before 1993, which is no container, can be read', () => {
    const book = utils.book_new()
    utils.book_append_sheet(book, utils.aoa_to_sheet([['a', 1]]))
    const { editing, firstSheet } = readXls(write(book, { type: 'array', bookType: 'biff2' }) as ArrayBuffer)
    expect([editing, cellsOf(firstSheet)]).toEqual(['none', [['a', '1']]])
  })
})

describe('references in formulas', () => {
  // Indexes 2 and 3 are rows 3 and 4. The area A3:A9 begins at the first row that is left and
  // loses two, which gives A3:A7. A1:A4 ends on a deleted row and shrinks to A1:A2. Of A3:A4
  // nothing is left, so #REF! takes its place. Texts, function names, names and table columns that
  // look like a cell stay.
  const { moveArea } = createRemoval([2, 3])
  test.each([
    ['A1+$B$3*C5', 'A1+#REF!*C3'],
    ['SUM(A3:A9,A1:A4,A3:A4)', 'SUM(A3:A7,A1:A2,#REF!)'],
    ['SUM(5:7)+SUM(A:B)', 'SUM(3:5)+SUM(A:B)'],
    ['"A5"&LOG10(A5)&Rate5&T[A5]&T[[#All],[A5]]', '"A5"&LOG10(A3)&Rate5&T[A5]&T[[#All],[A5]]'],
  ])('%s without rows 3 and 4', (formula, changed) => {
    expect(changeReferences(formula, moveArea)).toBe(changed)
  })
  // The callback gets the name of the sheet without its quotes and with doubled apostrophes made
  // single, while the number of another file stays in front. It has to decide by that name whether
  // an area moves.
  test('of another sheet or file stay as they are', () => {
    const sheets: (string | undefined)[] = []
    const formula = "Other!A5+'It''s 5'!A5+[1]Other!A5"
    changeReferences(formula, (area: string, sheet: string | undefined) => {
      sheets.push(sheet)
      return area
    })
    expect(sheets).toEqual(['Other', "It's 5", '[1]Other'])
  })
  // A dollar sign holds the part behind it in place, so A$1 moves in its column alone and $A1 in
  // its row alone. In A:$B only the first column moves, which gives C:$B.
  test.each([
    ['A1+$A1+A$1+$A$1', 'C4+$A4+C$1+$A$1'],
    ['SUM(1:2,$1:$2,A:$B)', 'SUM(4:5,$1:$2,C:$B)'],
  ])('%s three rows down and two columns on', (formula, moved) => {
    expect(moveFormula(formula, 3, 2)).toBe(moved)
  })
})

/*
 * Runs small delimited texts through parsing, editing and history, and compares the exact text
 * that comes out. One table of cases checks how a text splits into rows and fields, and that
 * writing it back gives the same characters. A second applies a list of edits, then undoes and
 * redoes them all. Every edit returns a sheet for the next one to start from, so the order of the
 * steps matters.
 */
import { expect, test } from 'vitest'
import { parseCSV, readFields, toCSV } from './delimited-text.ts'
import { columnName } from './grid.ts'
import { addRow, deleteRow, openTextSheet, redo, setCell, type TextSheet, undo } from './text-sheet.ts'

/**
 * Parsing only finds the rows and the separator; `readFields` then takes each row apart, and just
 * the values are compared.
 */
function cellsOf(text: string) {
  const { rows, separator } = parseCSV(text)
  return rows.map((row) => readFields(row, separator).map(({ value }) => value))
}

test.each([
  [
    'a last line break adds no row',
    'a,b\n1,2\n',
    [
      ['a', 'b'],
      ['1', '2'],
    ],
  ],
  ['blank lines and lines of separators are no rows', '\n,\na\n\n,,\n""\nb\r\n\r\n', [['a'], ['b']]],
  ['a lone carriage return ends a row', 'a,b\rc', [['a', 'b'], ['c']]],
  [
    'semicolons part fields where commas stand in numbers',
    '\ufeffTea;3,50;x\r\n"Cake, large";4,20;y',
    [
      ['Tea', '3,50', 'x'],
      ['Cake, large', '4,20', 'y'],
    ],
  ],
  [
    'a sign that only some rows have parts no fields',
    'a,b\nx;y,1\nz;,2\n',
    [
      ['a', 'b'],
      ['x;y', '1'],
      ['z;', '2'],
    ],
  ],
  [
    'tabs part fields with commas in them',
    'a\t1,5\nb\t2,5',
    [
      ['a', '1,5'],
      ['b', '2,5'],
    ],
  ],
  ['a file may say what parts its fields', 'sep=|\r\na|b,c\r\n', [['a', 'b,c']]],
  ['quotes hold separators and line breaks', '"a,b\tc\r\nd",e', [['a,b\tc\r\nd', 'e']]],
  ['two quotes are one', '"say ""hi""",""""', [['say "hi"', '"']]],
  ['a quote may start inside a field', ' a"b,c"d ,x', [[' ab,cd ', 'x']]],
  [
    'a sign of inches is no quote',
    'TV 55" black;3\r\nTV 65", 75";4\nhalf 5" ;"x;y"\n',
    [
      ['TV 55" black', '3'],
      ['TV 65", 75"', '4'],
      ['half 5" ', 'x;y'],
    ],
  ],
  ['a quote that is never closed goes on to the end', 'a\n"b,c\nd', [['a'], ['b,c\nd']]],
  ['a byte-order mark is no part of the first field', '\ufeffa,b', [['a', 'b']]],
  ['nothing', '', []],
])('%s', (_name, text, rows) => {
  expect(cellsOf(text)).toEqual(rows)
  // Blank lines, the byte-order mark and a "sep=" line are not among the rows, yet must come back
  // unchanged.
  expect([...toCSV(parseCSV(text))].join('')).toBe(text)
})

/**
 * Gives the edit its arguments now and its sheet later. `addRow` needs nothing but the sheet, so
 * it is a step as it stands.
 */
const set = (row: number, column: number, text: string) => (sheet: TextSheet) =>
  setCell(sheet, row, column, text)
const add = addRow
const remove = (row: number) => (sheet: TextSheet) => deleteRow(sheet, row)

// Row numbers count in the sheet as the earlier steps left it: with three rows, `remove(1)` leaves
// two, so the row then added is row 2.
test.each([
  [
    'a changed field leaves the way in which the others are written',
    '\ufeff"a" ,b\r\n\r\n1;2,"x"\r\n',
    [set(1, 1, 'say "hi", twice')],
    '\ufeff"a" ,b\r\n\r\n1;2,"say ""hi"", twice"\r\n',
  ],
  [
    'a new field takes the sign that parts the others, and is not taken for one',
    'a;b\r\n1,5;2\r\n',
    [set(1, 1, '3,5'), add, set(2, 0, 'x;y')],
    'a;b\r\n1,5;3,5\r\n"x;y";\r\n',
  ],
  ['an unchanged one keeps its quotes', '"a",b', [set(0, 0, 'a')], '"a",b'],
  ['a short row grows as far as the cell', 'a\tb\tc\nd\ne\n', [set(1, 2, 'x')], 'a\tb\tc\nd\t\tx\ne\n'],
  ['a short row may end in an open quote', 'a,b\n"c', [set(1, 1, 'x')], 'a,b\n"c",x'],
  [
    'rows with a sign of inches are changed, left and added one by one',
    'TV 5"\t1\nTV 6"\t2\nTV 7"\t3\n',
    [remove(1), set(0, 0, 'TV 8"'), add, set(2, 1, 'x')],
    '"TV 8"""\t1\nTV 7"\t3\n\tx\n',
  ],
  [
    'a new row is written as the others are',
    'a\tb\r\nc\td\r\n',
    [add, set(2, 0, 'x')],
    'a\tb\r\nc\td\r\nx\t\r\n',
  ],
  ['a new row behind an open last line', 'a,b', [add, set(1, 1, 'x')], 'a,b\n,x'],
  ['a new row in a new file', '', [add, set(0, 0, 'x'), add], 'x\n'],
  ['of a deleted row the blank lines stay', 'a\n\nb\n\nc', [remove(1)], 'a\n\n\nc'],
  ['the first row goes, the byte-order mark stays', '\ufeffa\n\nb', [remove(0)], '\ufeff\nb'],
  ['the only row stays', 'a\n', [remove(0)], 'a\n'],
])('%s', (_name, text, steps, changed) => {
  const sheet = steps.reduce((sheet, step) => step(sheet), openTextSheet(text))
  expect(String(sheet.text)).toBe(changed)
  let undone = sheet
  // `index` is the number of changes in force. An edit that alters nothing records none, and then
  // neither loop runs.
  while (undone.index) undone = undo(undone)
  expect(String(undone.text)).toBe(text)
  let redone = undone
  while (redone.index < redone.changes.length) redone = redo(redone)
  expect(String(redone.text)).toBe(changed)
})

test('a change after an undo takes the place of what was undone', () => {
  // Read from the inside out: "a" becomes "b", is undone, then becomes "c". Recording "c" cuts the
  // history at index 0, so "b" is dropped, redo finds nothing, and a second undo stays at "a".
  const sheet = set(0, 0, 'c')(undo(set(0, 0, 'b')(openTextSheet('a'))))
  expect([sheet, redo(sheet), undo(undo(sheet))].map(({ text }) => String(text))).toEqual(['c', 'c', 'a'])
})

test('an empty new row stays in the table until the file is read again', () => {
  // The new row holds only a separator, which a fresh parse would not count as a row.
  const { grid } = add(openTextSheet('a,b'))
  expect([grid.rowCount, grid.columnCount, grid.cell(1, 0)]).toEqual([2, 2, ''])
})

test('columns behind Z count their runs', () => {
  // 51 is 1 × 26 + 25, hence "Z1"; run 0 gets no number.
  expect([0, 25, 26, 51, 52].map(columnName)).toEqual(['A', 'Z', 'A1', 'Z1', 'A2'])
})

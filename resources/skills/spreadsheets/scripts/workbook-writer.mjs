/** Changes cells of a workbook, adds rows and sheets, and calculates what depends on them. */

import { createAmountReader } from './amounts.mjs'
import { createStyles, EMPTY_STYLES } from './cell-styles.mjs'
import { drawChart } from './chart.mjs'
import { measureColumns, widenColumns } from './column-widths.mjs'
import { findTotal, holdsNumber, showsSomething } from './find-total.mjs'
import { insertRows } from './insert-rows.mjs'
import { calculateWorkbook } from './shared/calculate-workbook.mjs'
import { parseCell, readDate, readTime, toLetters } from './shared/cells.mjs'
import { Refusal } from './shared/command-line.mjs'
import { Malformed, parseFormula, toStored, Unknown } from './shared/formula.mjs'
import { newOffice } from './shared/office-file.mjs'
import { moveFormula } from './shared/references.mjs'
import {
  calculateWhenOpened,
  createDateTest,
  openSheets,
  partOfType,
  readCell,
  readString,
} from './shared/workbook.mjs'
import { find, findAll, get, isNamed, textOf } from './shared/xml.mjs'

const SPACE = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

/**
 * Builds a node in the same form as the parsed trees, so that it can be put among their children.
 * Children are nodes or plain strings.
 */
const element = (name, attributes = {}, children = []) => ({ name, attributes, children })

/**
 * The keys are the words that a column may give as `total`. `count` uses COUNTA, which counts
 * texts as well as numbers, so it also suits a column of names.
 */
const TOTALS = {
  sum: { name: 'SUM', english: 'Total', chinese: '合计' },
  average: { name: 'AVERAGE', english: 'Average', chinese: '平均' },
  count: { name: 'COUNTA', english: 'Count', chinese: '数量' },
  min: { name: 'MIN', english: 'Lowest', chinese: '最小' },
  max: { name: 'MAX', english: 'Highest', chinese: '最大' },
}

export const newWorkbook = () =>
  newOffice('xl/workbook.xml', {
    'xl/workbook.xml': {
      type: `${TYPE}.sheet.main+xml`,
      text: `<workbook xmlns="${SPACE}" xmlns:r="${RELATIONS}"><sheets/></workbook>`,
    },
  })

/**
 * All functions in here change the trees that `office` hands out, and they share `sheets`,
 * `texts`, `changed` and `amounts`. `finish` has to be called last: only then are formulas
 * calculated, columns measured and outdated entries dropped.
 */
export function createWriter(office) {
  // Answers the part of this kind, and makes it if the workbook has none. A new part needs all
  // three steps: its content, its declared type and a relation from the workbook, through which
  // programs find it.
  const part = (type, name, text) => {
    const known = partOfType(office, type)
    if (known) return known
    office.write(name, text)
    office.declarePart(name, `${TYPE}.${type}+xml`)
    office.relate(office.main, type, name)
    return name
  }
  const book = plain(office.tree(office.main))
  const { styleFor, formatOf } = createStyles(
    plain(office.tree(part('styles', 'xl/styles.xml', EMPTY_STYLES))),
  )
  const strings = plain(office.tree(part('sharedStrings', 'xl/sharedStrings.xml', `<sst xmlns="${SPACE}"/>`)))
  const starts1904 = ['1', 'true'].includes(get(find(book, 'workbookPr'), 'date1904'))
  const isDate = createDateTest(office)
  // Knows only the texts that are added here. A text that the file held before is stored once more
  // at the end, and the old entries keep their places, which cells refer to by number.
  const numbers = new Map()
  const texts = findAll(strings, 'si').map(readString)
  // Holds the cell nodes themselves and not their names, so an entry stays right when its row gets
  // another number.
  const changed = new Set()
  const unmeasured = new Map()
  const readAmount = createAmountReader()
  const amounts = []
  const sheets = new Map(
    openSheets(office).map(({ name, part }) => [
      name,
      { name, part, root: expand(plain(office.tree(part))) },
    ]),
  )

  // A cell stores the place of its text in the shared list, counted from 0. In a file with 40
  // texts the first new one gets "40", and the same text given again gets "40" too. `texts` and
  // the tree must grow together, or these numbers point to the wrong text.
  const numberOf = (text) => {
    if (!numbers.has(text)) {
      numbers.set(text, texts.length)
      texts.push(text)
      strings.children.push(element('si', {}, [element('t', { 'xml:space': 'preserve' }, [text])]))
    }
    return String(numbers.get(text))
  }

  const dataOf = (sheet) => find(sheet.root, 'sheetData')

  // Finds the row or puts in a new one so that rows stay in ascending order. The search starts at
  // the end, where rows are mostly added. With rows 1, 2 and 5, a call for 3 stops behind row 2
  // and puts the new row before 5. It relies on each row having its number, which `nameCells` sees
  // to.
  const rowOf = (sheet, number) => {
    const data = dataOf(sheet)
    let place = data.children.length
    while (place > 0 && Number(get(data.children[place - 1], 'r')) > number) place -= 1
    const before = data.children[place - 1]
    if (before && Number(get(before, 'r')) === number) return before
    const row = element('row', { r: String(number) })
    data.children.splice(place, 0, row)
    return row
  }

  const cellOf = (sheet, row, column) => {
    const line = rowOf(sheet, row)
    // `spans`, the row's width, is optional, and wrong as soon as a cell is added.
    delete line.attributes.spans
    // The same search as for rows, from the right, so that the cells of a row stay in the order of
    // their columns.
    let place = line.children.length
    while (place > 0 && parseCell(get(line.children[place - 1], 'r')).column > column) place -= 1
    const before = line.children[place - 1]
    if (before && parseCell(get(before, 'r')).column === column) return before
    const cell = element('c', { r: `${toLetters(column)}${row}` })
    line.children.splice(place, 0, cell)
    return cell
  }

  /** `input` is a value, a formula that begins with "=", or `{ value, format, bold, … }`. */
  function setCell(sheet, row, column, input, look = {}) {
    // `typeof null` is "object" as well, so null is sorted out first and counts as a plain value
    // that empties the cell.
    const given = input !== null && typeof input === 'object' ? input : { value: input }
    const { value: plainValue, formula, ...own } = given
    // What the cell itself asks for wins over the look of its column. `isFigure` is taken out,
    // since it only guides how texts are read and is no part of a style.
    const { isFigure, ...wanted } = { ...look, ...own }
    // A `formula` goes before a `value` and may come with or without its sign: "A1+B1" and
    // "=A1+B1" both become "=A1+B1".
    let value = formula === undefined ? plainValue : `=${String(formula).replace(/^=/, '')}`
    const isText = wanted.format === 'text'
    const cell = cellOf(sheet, row, column)
    changed.add(cell)
    // A text is tried as a time only if the format asks for one, or if none is given and the cell
    // shows dates already. A time that is found wins over a date.
    const isTime = wanted.format === 'time' || (!wanted.format && isDate(get(cell, 's')))
    const time = typeof value === 'string' && isTime ? readTime(value) : undefined
    const date = typeof value === 'string' && !isText ? readDate(value) : undefined
    if (time !== undefined) value = time
    else if (date !== undefined) {
      // Workbooks that count from 1904 have numbers that are 1462 days lower for the same date: 1
      // January 2024 is 45292 in the usual count and 43830 in theirs.
      value = date - (starts1904 ? 1462 : 0)
      // A number with a fraction carries a time of day, so it gets the format that shows both. A
      // format that was asked for stays.
      wanted.format ??= Number.isInteger(date) ? 'date' : 'datetime'
    }
    // A cell that shows dates already keeps the way in which it does.
    if (date !== undefined && !own.format && !look.format && isDate(get(cell, 's'))) delete wanted.format
    const style = styleFor(wanted, get(cell, 's'))
    if (typeof value === 'string' && !isText && !value.startsWith('=')) {
      // Amounts are read only now, since the reader needs the number format of the final style. It
      // must also happen before the cell is emptied below, because `holdsNumber` looks at the old
      // content.
      const found = readAmount(value, {
        code: formatOf(style),
        column: `${sheet.name}!${column}`,
        hasFigures: isFigure || holdsNumber(cell),
      })
      // Both outcomes are noted: texts that became numbers and texts that stayed as they were.
      // `finish` reports them apart.
      if (found) amounts.push({ sheet, cell, text: value, isRead: found.number !== undefined })
      value = found?.number ?? value
    }
    // The old type has to go with the old content. If "s" stayed, a new number would be taken for
    // a place in the list of shared texts.
    delete cell.attributes.t
    cell.children = []
    if (style !== '0') cell.attributes.s = style
    // Leaves an empty cell that keeps its style. `addTotals` uses this to draw its line through
    // columns without a total.
    if (value === null || value === undefined || value === '') return
    // A lone "=" is a text and no formula. `{row}` stands for the row of the cell, so one formula
    // serves a whole column: "=B{row}*C{row}" becomes B7*C7 in row 7.
    if (typeof value === 'string' && value.startsWith('=') && value.length > 1 && !isText) {
      const text = value.slice(1).replaceAll('{row}', String(row))
      checkFormula(text, `${sheet.name}!${get(cell, 'r')}`)
      cell.children.push(element('f', {}, [toStored(text)]))
    } else if (typeof value === 'string') {
      cell.attributes.t = 's'
      cell.children.push(element('v', {}, [numberOf(value)]))
    } else if (typeof value === 'boolean') {
      cell.attributes.t = 'b'
      cell.children.push(element('v', {}, [value ? '1' : '0']))
    } else if (Number.isFinite(value)) cell.children.push(element('v', {}, [String(value)]))
    else
      throw new Refusal(
        `A cell can hold a text, a number, true, false or null, but not ${JSON.stringify(input)}.`,
      )
  }

  // Spreadsheet programs do not tell sheet names apart by capitals, so "sales" finds "Sales".
  const findSheet = (name) => {
    const found = [...sheets.values()].find((sheet) => sheet.name.toLowerCase() === name.toLowerCase())
    if (!found)
      throw new Refusal(`There is no sheet "${name}". The file has: ${[...sheets.keys()].join(', ')}.`)
    return found
  }

  // The steps follow the fixed order that the elements of a worksheet must have: `shape` puts its
  // parts around the cells, and `pageSetup` comes after the filter. The name is checked before
  // anything is written.
  function addSheet({ name, columns = [], rows = [], chart, freeze, filter }) {
    if (typeof name !== 'string' || !name.trim() || name.length > 31 || /[\\/?*[\]:]|^'|'$/.test(name)) {
      throw new Refusal(
        `"${name}" cannot be the name of a sheet: it has 1 to 31 signs and none of \\ / ? * [ ] :`,
      )
    }
    if ([...sheets.keys()].some((known) => known.toLowerCase() === name.toLowerCase())) {
      throw new Refusal(`There is a sheet "${name}" already. Choose another name.`)
    }
    // Takes the first free file name. This number has nothing to do with `sheetId` below, which is
    // one above the highest in use: after 1 and 4 comes 5.
    let number = 1
    while (office.has(`xl/worksheets/sheet${number}.xml`)) number += 1
    const file = `xl/worksheets/sheet${number}.xml`
    office.write(file, `<worksheet xmlns="${SPACE}" xmlns:r="${RELATIONS}"><sheetData/></worksheet>`)
    office.declarePart(file, `${TYPE}.worksheet+xml`)
    const list = find(book, 'sheets')
    const ids = findAll(list, 'sheet').map((each) => Number(get(each, 'sheetId')))
    book.attributes['xmlns:r'] = RELATIONS
    list.children.push(
      element('sheet', {
        name,
        sheetId: String(Math.max(0, ...ids) + 1),
        'r:id': office.relate(office.main, 'worksheet', file),
      }),
    )
    const sheet = { name, part: file, root: office.tree(file) }
    sheets.set(name, sheet)

    const heads = columns.map((column) => (typeof column === 'string' ? { title: column } : column))
    const hasHeads = heads.some(({ title }) => title !== undefined)
    // Decides which columns hold figures and are aligned as such. A given format settles it;
    // otherwise a formula, a total, or a single number or formula in the rows is enough. A count
    // says nothing here, since texts can be counted too.
    const isFigure = heads.map(({ format, formula, total }, index) =>
      format
        ? format !== 'text'
        : formula ||
          (TOTALS[total] && total !== 'count') ||
          rows.some((row) => typeof row[index] === 'number' || String(row[index]).startsWith('=')),
    )
    const looks = heads.map(({ format, align, wrap }, index) => {
      // A text right behind a column of figures is indented, since these end where it begins and would touch it.
      const isBeside = !isFigure[index] && isFigure[index - 1] && (align ?? 'left') === 'left'
      return {
        format,
        wrap,
        isFigure: isFigure[index],
        ...(isBeside ? { align: 'left', indent: true } : { align }),
      }
    })
    if (hasHeads) {
      for (const [index, { title }] of heads.entries()) {
        // The format "text" keeps a heading as it was typed: "2024" does not become a number, nor
        // a title that begins with "=" a formula.
        const look = {
          bold: true,
          fill: 'E8EDF3',
          wrap: true,
          format: 'text',
          align: isFigure[index] ? 'right' : 'left',
          indent: looks[index].indent,
        }
        setCell(sheet, 1, index + 1, String(title ?? ''), look)
      }
    }
    const first = hasHeads ? 2 : 1
    for (const [index, row] of rows.entries()) {
      if (!Array.isArray(row)) throw new Refusal(`Row ${index + 1} of "${name}" must be a list of cells.`)
      const width = Math.max(row.length, heads.length)
      for (let column = 0; column < width; column += 1) {
        // Cells that are null or left out get the formula of their column, also where the row is
        // shorter than the headings. Other gaps are skipped, and no cell is made for them.
        const input = row[column] ?? heads[column]?.formula
        if (input !== undefined && input !== null)
          setCell(sheet, first + index, column + 1, input, looks[column])
      }
    }
    // With headings and three rows, the table goes from row 2 to row 4. Without rows, `last` lies
    // one above `first`, and the totals are left out.
    const last = first + rows.length - 1
    if (heads.some(({ total }) => total) && rows.length) addTotals(sheet, heads, looks, first, last)
    const width = Math.max(heads.length, ...rows.slice(0, 1000).map((row) => row.length))
    shape(sheet, {
      heads,
      width,
      last,
      isFrozen: freeze ?? hasHeads,
      // The buttons of a filter lie over the headings of figures, and a short table is seen whole without one.
      hasFilter: filter ?? (hasHeads && rows.length > 15),
    })
    const isWide = width > 7 || chart
    sheet.root.children.push(
      element('pageSetup', {
        paperSize: '9',
        fitToHeight: '0',
        orientation: isWide ? 'landscape' : 'portrait',
      }),
    )
    if (chart)
      drawChart(office, sheet, {
        ...chart,
        first,
        last,
        hasHeads,
        formats: heads.map(({ format }) => format),
      })
    return sheet
  }

  /** Adds the totals below a table. Each kind of total has a row of its own, since an average is no sum. */
  function addTotals(sheet, heads, looks, first, last) {
    // In the first column, `total` may be any text and is then the label of the first row of
    // totals. In the other columns it must be a known kind, which is why the check below passes
    // over index 0.
    const [{ total: label }] = heads
    const isNamed = label && !TOTALS[label] && label !== 'formula'
    const wrong = heads.find(
      ({ total, formula }, index) => index && total && !TOTALS[total] && !(total === 'formula' && formula),
    )
    if (wrong)
      throw new Refusal(
        `"total" can be ${Object.keys(TOTALS).join(', ')}, or formula in a column that has one, but not "${wrong.total}".`,
      )
    // Each kind counts once, and "formula" belongs to the row of sums. Sums come first and the
    // others keep their order: average, formula, max become sum, average, max.
    const kinds = [
      ...new Set(
        heads.map(({ total }) => (total === 'formula' ? 'sum' : total)).filter((kind) => TOTALS[kind]),
      ),
    ].toSorted((one, other) => (other === 'sum') - (one === 'sum'))
    const isChinese = heads.some((head) => /\p{Script=Han}/u.test(head.title ?? ''))
    for (const [place, kind] of kinds.entries()) {
      const { name, english, chinese } = TOTALS[kind]
      const row = last + 1 + place
      // Each column gets a cell in this row, be it a total, an empty one with the same look, or
      // the label in the first column. A label is written only if the first column has no total of
      // this kind.
      for (const [index, { total, formula }] of heads.entries()) {
        const letter = toLetters(index + 1)
        const isOwn = total === kind || (total === 'formula' && kind === 'sum')
        // Summed hours go beyond a day, and need a format that shows this.
        const isHours = kind === 'sum' && looks[index].format === 'time'
        // A count is a whole number whatever its column shows. The average of whole numbers often
        // is not, as 1.5 for 1 and 2, so it gets a format with room for decimals.
        const format = kind === 'count' ? 'integer' : isHours ? '[h]:mm' : looks[index].format
        const look = {
          ...looks[index],
          format: kind === 'average' && format === 'integer' ? 'number' : format,
          bold: true,
          ...(!place && { line: true }),
        }
        // The formula of the column is used again with the number of the total row, so it works on
        // the totals: "=C{row}/B{row}" in row 11 divides C11 by B11. That is right for rates,
        // which must not be summed.
        if (isOwn && total === 'formula') setCell(sheet, row, index + 1, formula, look)
        else if (isOwn) setCell(sheet, row, index + 1, `=${name}(${letter}${first}:${letter}${last})`, look)
        else if (index) setCell(sheet, row, index + 1, null, look)
        else
          setCell(sheet, row, 1, isNamed && !place ? label : isChinese ? chinese : english, {
            ...look,
            format: 'text',
            align: 'left',
          })
      }
    }
  }

  function shape(sheet, { heads, width, last, isFrozen, hasFilter }) {
    // Collects what a worksheet must have ahead of its cells. Together with `sheetPr`, the order
    // is settings, view, columns, then `sheetData`.
    const before = []
    const view = element('sheetView', { workbookViewId: '0', ...(sheets.size === 1 && { tabSelected: '1' }) })
    if (isFrozen)
      view.children.push(
        element('pane', { ySplit: '1', topLeftCell: 'A2', activePane: 'bottomLeft', state: 'frozen' }),
      )
    before.push(element('sheetViews', {}, [view]))
    if (width) {
      const columns = Array.from({ length: width }, (_, index) =>
        element('col', { min: String(index + 1), max: String(index + 1), customWidth: '1' }),
      )
      before.push(element('cols', {}, columns))
      // The widths of the columns are measured once all cells are calculated.
      unmeasured.set(sheet, { columns, widths: heads.map((head) => head.width) })
    }
    // When the sheet is printed, all its columns fit on one page.
    sheet.root.children.unshift(
      element('sheetPr', {}, [element('pageSetUpPr', { fitToPage: '1' })]),
      ...before,
    )
    // A filter is stored twice: as a range in the sheet and as a hidden name in the workbook.
    if (hasFilter) {
      const ref = `A1:${toLetters(width)}${last}`
      sheet.root.children.push(element('autoFilter', { ref }))
      const names = find(book, 'definedNames') ?? element('definedNames')
      if (!book.children.includes(names))
        book.children.splice(book.children.indexOf(find(book, 'sheets')) + 1, 0, names)
      // A quote sign within a sheet name is doubled in references: Year's end becomes 'Year''s
      // end'.
      const quoted = `'${sheet.name.replaceAll("'", "''")}'`
      // `localSheetId` is the position of the sheet counted from 0, and not its `sheetId`. The new
      // sheet was just added at the end, so it is the number of sheets less one.
      const place = findAll(find(book, 'sheets'), 'sheet').length - 1
      names.children.push(
        element('definedName', { name: '_xlnm._FilterDatabase', localSheetId: String(place), hidden: '1' }, [
          `${quoted}!$A$1:$${toLetters(width)}$${last}`,
        ]),
      )
    }
  }

  /**
   * Adds rows below the last one of the table, or below the row `after`. They look like that one, and cells that are left
   * out get its formulas.
   */
  function appendRows(name, input) {
    const sheet = findSheet(name)
    const { after, rows, ...others } = Array.isArray(input) ? { rows: input } : (input ?? {})
    if (!Array.isArray(rows) || !rows.every(Array.isArray))
      throw new Refusal(`The rows for "${name}" must be lists of cells.`)
    if (Object.keys(others).length || (after !== undefined && !(Number.isInteger(after) && after > 0)))
      throw new Refusal(`Say where the rows for "${name}" belong by the number of the row above: "after": 5.`)
    // `used` rows have a cell with content, which may be a formula that shows nothing; `filled`
    // rows show something. The difference tells the prepared rows of an empty form from real
    // entries.
    const used = findAll(dataOf(sheet), 'row').filter((row) =>
      findAll(row, 'c').some((cell) => cell.children.length),
    )
    const isFilled = (row) => findAll(row, 'c').some(showsSomething)
    const filled = used.filter(isFilled)
    // `after` may name an empty row, so the nearest filled row at or above it serves as the model.
    // Without `after`, the model is the filled row ahead of the place that `findTotal` answers, so
    // new rows come before a total.
    const above = after
      ? filled.findLast((row) => Number(get(row, 'r')) <= after)
      : filled.at(findTotal(filled, listTotals(sheet)) - 1)
    // An empty sheet gives 0, so its new rows begin at row 1.
    const last = after ?? (above ? Number(get(above, 'r')) : 0)
    const next = used.find((row) => Number(get(row, 'r')) === last + 1)
    const hasFigures = (row) => findAll(row, 'c').some((cell) => holdsNumber(cell) && !find(cell, 'f'))
    // Below a heading, new rows are like the first row of its table, which is still free in an empty form.
    const areFirst = next && !hasFigures(above) && (!isFilled(next) || (after && hasFigures(next)))
    const taking = insertRows(office, sheets, book, sheet, last + 1, rows.length, areFirst, changed)
    const like = areFirst ? next : above
    // Read only after the insertion, so that the number is right even if the model row was moved.
    // Formulas are shifted by the distance from here.
    const place = Number(get(like, 'r'))
    const models = new Map(findAll(like, 'c').map((cell) => [parseCell(get(cell, 'r')).column, cell]))
    // For each new row, the styles come first, since `setCell` builds on the style it finds. Then
    // come the copied formulas and the given values, and last the joined cells, which depend on
    // where values stand.
    for (const [index, row] of rows.entries()) {
      const number = last + 1 + index
      for (const [column, model] of models) {
        const style = get(model, 's')
        if (style) cellOf(sheet, number, column).attributes.s = style
        const formula = find(model, 'f')
        // The formula of the model is moved along: B5*C5 from row 5 becomes B8*C8 in row 8. An
        // empty string does not count as left out, so it keeps the formula away and leaves the
        // cell empty.
        if (formula && (row[column - 1] ?? null) === null) {
          setCell(sheet, number, column, `=${moveFormula(textOf(formula), number - place, 0)}`)
        }
      }
      for (const [column, input] of row.entries())
        if (input !== null)
          setCell(sheet, number, column + 1, input, { isFigure: holdsNumber(models.get(column + 1)) })
      mergeAlike(sheet, place, number)
    }
    const numbers = rows.length > 1 ? `rows ${last + 1} to ${last + rows.length}` : `row ${last + 1}`
    // The first text in the row above is handed back with the place, so that the caller can say
    // below what the rows were added.
    const below = findAll(above, 'c')
      .map((cell) => readCell(cell, { strings: texts, isDate })?.value)
      .find((value) => typeof value === 'string')
    return { place: `${sheet.name}: ${numbers}`, below, taking }
  }

  /** Joins the cells of a new row that are joined in the row `model`, unless that would hide a value. */
  function mergeAlike(sheet, model, row) {
    const merged = find(sheet.root, 'mergeCells')
    for (const each of findAll(merged, 'mergeCell')) {
      const [from, to] = get(each, 'ref').split(':').map(parseCell)
      // Only cells joined within the model row itself are repeated. A block over several rows has
      // no match in a single new row.
      if (from.row !== model || to.row !== model) continue
      // Joined cells show only the leftmost one. If the model has B5:D5 and the new row is 8, a
      // value in C8 or D8 prevents the joining, while one in B8 does not.
      const isHidden = ({ children }, column) =>
        children.length && column > from.column && column <= to.column
      const cells = findAll(rowOf(sheet, row), 'c')
      if (cells.some((cell) => isHidden(cell, parseCell(get(cell, 'r')).column))) continue
      const ref = `${toLetters(from.column)}${row}:${toLetters(to.column)}${row}`
      merged.children.push(element('mergeCell', { ref }))
      merged.attributes.count = String(merged.children.length)
    }
  }

  /** The rows that tables keep for their totals. */
  const listTotals = (sheet) =>
    office.relations(sheet.part).flatMap(({ type, target }) => {
      const table = type === 'table' && office.tree(target)
      // The row of totals is the last of the table's range: for A1:D12 it is 12.
      return get(table, 'totalsRowCount') === '1' ? parseCell(get(table, 'ref').split(':')[1]).row : []
    })

  /** Answers the cells whose formulas could not be calculated, and those that came out as an error. */
  function finish() {
    const [unknown, errors] = [[], []]
    const calculated = calculateWorkbook(office, [...sheets.values()], texts, (cell) => changed.has(cell))
    for (const { cell, place, ...result } of calculated) {
      // A result without the key `value` could not be calculated, while an error is a value of its
      // own. The two are told apart by the key, since an empty value is a result as well.
      if (!('value' in result)) unknown.push(place)
      else if (result.value?.error) errors.push(`${place} ${result.value.error}`)
      // Calculated cells count as changed from here on, so that the columns are also made wide
      // enough for new results.
      changed.add(cell)
    }
    // Only cells without a type get a format, since these hold numbers. For shared texts the
    // stored number is turned back into the text.
    const readShown = (cell) => ({
      text: get(cell, 't') === 's' ? texts[Number(textOf(find(cell, 'v')))] : textOf(find(cell, 'v')),
      format: get(cell, 't') ? undefined : formatOf(get(cell, 's')),
    })
    for (const sheet of sheets.values()) {
      const rows = findAll(dataOf(sheet), 'row')
      const { columns, widths } = unmeasured.get(sheet) ?? {}
      const measured = columns && measureColumns(rows, readShown)
      // A width that was asked for wins over the measured one, and 10 is for columns in which
      // nothing was measured.
      for (const [index, column] of columns?.entries() ?? [])
        column.attributes.width = String(widths[index] ?? measured.get(index + 1) ?? 10)
      // Sheets made here are done at this point. In sheets that were in the file, only the changed
      // cells are looked at, and the other widths stay as their owner set them.
      if (columns) continue
      const cells = rows.flatMap((row) => findAll(row, 'c')).filter((cell) => changed.has(cell))
      widenColumns(sheet.root, cells, readShown)
    }
    // The calculation chain lists the cells with formulas and no longer fits once some are added
    // or removed. It is optional, and programs build it anew.
    office.unrelate(office.main, 'calcChain')
    for (const { root } of sheets.values()) {
      // `dimension`, the size of the sheet, is outdated and left out. Programs find it out by themselves.
      root.children = root.children.filter((child) => !isNamed(child, 'dimension'))
    }
    // `count` and `uniqueCount` are optional and would be wrong after texts were added.
    strings.attributes = Object.fromEntries(
      Object.entries(strings.attributes).filter(([name]) => !/^(?:unique)?count$/i.test(name)),
    )
    calculateWhenOpened(book)
    // `groupBy` turns the answers into the keys "true" and "false". A key that no entry has is
    // missing, hence the empty lists.
    const { true: figures = [], false: otherTexts = [] } = Object.groupBy(amounts, ({ isRead }) => isRead)
    const name = ({ sheet, cell, text }) => `${sheet.name}!${get(cell, 'r')} "${text}"`
    return { unknown, errors, figures: figures.map(name), otherTexts: otherTexts.map(name) }
  }

  return {
    sheetNames: () => [...sheets.keys()],
    // Within this method, `setCell` means the function above, since a method's name is not in
    // scope in its own body.
    setCell(name, place, input) {
      const cell = parseCell(place)
      if (!cell) throw new Refusal(`"${place}" is no cell. Write for example "B2".`)
      setCell(findSheet(name), cell.row, cell.column, input)
    },
    addSheet,
    appendRows,
    finish,
  }
}

/** Some programs write a prefix before every name. What is added here has none. */
function plain(root) {
  // Only the prefix of the root is taken off. Elements with another prefix, such as those of
  // extensions, keep theirs.
  const prefix = root.name.includes(':') ? root.name.split(':')[0] : undefined
  if (!prefix) return root
  const walk = (node) => {
    if (typeof node === 'string') return
    if (node.name.startsWith(`${prefix}:`)) node.name = node.name.slice(prefix.length + 1)
    node.children.forEach(walk)
  }
  walk(root)
  // Names without a prefix need a default namespace. One that the root already declares wins,
  // since it is spread last.
  root.attributes = { xmlns: SPACE, ...root.attributes }
  return root
}

/** Some programs leave out where a row or a cell stands if it follows the one before. */
function nameCells(root) {
  let row = 0
  for (const line of findAll(find(root, 'sheetData'), 'row')) {
    // A row without a number follows the one before: 3, none, none become 3, 4, 5. Cells work the
    // same way by column. All later searches rely on these names.
    row = Number(get(line, 'r') ?? row + 1)
    line.attributes.r ??= String(row)
    let column = 0
    for (const cell of findAll(line, 'c')) {
      column = parseCell(get(cell, 'r'))?.column ?? column + 1
      cell.attributes.r ??= `${toLetters(column)}${row}`
    }
  }
}

/** Formulas that were filled down are stored once, with the first cell. Each gets its own, so that any can be changed. */
function expand(root) {
  // Must come first, since the distances below are counted from the names of the cells.
  nameCells(root)
  const shared = new Map()
  for (const row of findAll(find(root, 'sheetData'), 'row')) {
    for (const cell of findAll(row, 'c')) {
      const formula = find(cell, 'f')
      if (get(formula, 't') !== 'shared') continue
      const place = parseCell(get(cell, 'r'))
      const id = get(formula, 'si')
      // Only the first cell of a group carries the text, and the others just its number. With
      // A2*B2 in C2, the cell C5 lies three rows lower and gets A5*B5. Without the group's
      // attributes it is a formula like any other.
      if (textOf(formula)) shared.set(id, { place, text: textOf(formula) })
      const first = shared.get(id)
      if (!first) continue
      const [rows, columns] = [place.row - first.place.row, place.column - first.place.column]
      formula.children = [moveFormula(first.text, rows, columns)]
      formula.attributes = {}
    }
  }
  return root
}

/**
 * Stops a formula that cannot be parsed before it gets into the file. One that is merely unknown
 * to this script passes, since the spreadsheet program may know it; `finish` lists such cells.
 */
function checkFormula(text, place) {
  try {
    parseFormula(text)
  } catch (error) {
    if (error instanceof Malformed) {
      throw new Refusal(
        `The formula of ${place} is wrong: =${text}. Formulas have English names and commas between their parts. A text that begins with "=" is written as { "value": "=…", "format": "text" }.`,
      )
    }
    if (!(error instanceof Unknown)) throw error
  }
}

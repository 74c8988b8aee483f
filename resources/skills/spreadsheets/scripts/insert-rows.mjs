/** Makes room for rows within a sheet. Everything in the workbook that names a place below them moves along. */
import { pushFormula, pushPlace } from './shared/formula.mjs'
import { find, findAll, findDeep, get, textOf } from './shared/xml.mjs'

export function insertRows(office, sheets, book, sheet, at, count) {
  for (const row of findAll(find(sheet.root, 'sheetData'), 'row')) {
    const number = Number(get(row, 'r'))
    if (number < at) continue
    row.attributes.r = String(number + count)
    for (const cell of findAll(row, 'c'))
      cell.attributes.r = get(cell, 'r').replace(/\d+/, (text) => Number(text) + count)
  }
  const push = (element, own) => {
    const text = textOf(element)
    if (text) element.children = [pushFormula(text, own, sheet.name, at, count)]
  }
  for (const { name, root } of sheets.values()) {
    for (const kind of ['f', 'formula', 'formula1', 'formula2'])
      for (const each of findDeep(root, kind)) push(each, name)
  }
  for (const name of findAll(find(book, 'definedNames'), 'definedName')) push(name, '')
  for (const part of office.names().filter((name) => /^xl\/charts\/chart\d+\.xml$/.test(name))) {
    for (const each of findDeep(office.tree(part), 'f')) push(each, '')
  }
  // Merged cells, filters, rules, links.
  for (const child of sheet.root.children) if (child.name !== 'sheetData') pushRanges(child, at, count)
  for (const { type, target } of office.relations(sheet.part)) {
    if (type === 'table' || type === 'comments') pushRanges(office.tree(target), at, count)
    if (type === 'drawing') for (const row of findDeep(office.tree(target), 'row')) pushAnchor(row, at, count)
  }
}

function pushRanges(element, at, count) {
  if (typeof element === 'string') return
  for (const name of ['ref', 'sqref']) {
    const places = get(element, name)
    if (places)
      element.attributes[name] = places
        .split(' ')
        .map((place) => pushPlace(place, at, count))
        .join(' ')
  }
  for (const child of element.children) pushRanges(child, at, count)
}

/** Pictures and charts count rows from 0. */
function pushAnchor(row, at, count) {
  const number = Number(textOf(row))
  if (number >= at - 1) row.children = [String(number + count)]
}

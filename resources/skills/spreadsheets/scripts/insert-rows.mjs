/** Makes room for rows within a sheet. Everything in the workbook that names a place below them moves along, and sums take them in. */
import { parseCell, toLetters } from './shared/cells.mjs'
import { changeReferences, moveFormula } from './shared/references.mjs'
import { find, findAll, findDeep, get, isNamed, textOf } from './shared/xml.mjs'

/**
 * Answers the cells whose formulas take in the new rows: whatever went down to the row above them and, where they are the first of
 * a table, began with the row below. The cells that have to be calculated anew join the `changed` ones.
 */
export function insertRows(office, sheets, book, sheet, at, count, areFirst, changed) {
  const rows = findAll(find(sheet.root, 'sheetData'), 'row')
  const numberOf = (row) => Number(get(row, 'r'))
  const above = rows.find((row) => numberOf(row) === at - 1)
  const isFree = !rows.some(
    (row) => numberOf(row) >= at && findAll(row, 'c').some((cell) => cell.children.length),
  )
  const shift = isFree ? 0 : count
  for (const row of rows) {
    if (numberOf(row) < at || isFree) continue
    row.attributes.r = String(numberOf(row) + count)
    for (const cell of findAll(row, 'c'))
      cell.attributes.r = get(cell, 'r').replace(/\d+/, (text) => Number(text) + count)
  }

  /**
   * Whether an area ends right above the new rows or, if these are the first of a table, begins right below them. One within
   * a single row is about that row alone.
   */
  const isBeside = (place) => {
    const [top, bottom] = place.match(/\d+/g) ?? []
    const [left, right] = place.match(/[A-Z]+/gi) ?? []
    const isNext = Number(bottom) === at - 1 || (areFirst && Number(top) === at)
    return isNext && bottom && left && (top !== bottom || left === right)
  }
  const pushPlace = (place, grows) =>
    grows
      ? place.replace(/\d+$/, (text) => String(Number(text) + count))
      : place.replace(/\d+/g, (text) => (Number(text) >= at ? String(Number(text) + shift) : text))
  /** Moves the places that a formula names. Answers whether it takes in the new rows. */
  const pushFormula = (element, own, isOfRow = () => false) => {
    const isHere = (name) => name.toLowerCase() === sheet.name.toLowerCase()
    let takesIn = false
    const text = textOf(element)
    const pushed = changeReferences(text, (place, named) => {
      if (!isHere(named ?? own)) return place
      // A formula that each row has for itself takes in the new rows only with a fixed end, such as B$2:B$5. A sum of all
      // rows so far ends in its own row, and one of the next three months has three.
      const grows = isBeside(place) && (/\$\d+$/.test(place) || !isOfRow())
      takesIn ||= grows
      return pushPlace(place, grows)
    })
    const more = isHere(own) && !isOfRow() ? continueSum(text, at, count) : ''
    if (text) element.children = [pushed + more]
    return takesIn || more !== ''
  }

  const taking = []
  for (const { name, root } of sheets.values()) {
    let before = new Map()
    for (const row of findAll(find(root, 'sheetData'), 'row')) {
      const texts = new Map()
      for (const cell of findAll(row, 'c')) {
        const formula = find(cell, 'f')
        if (!formula) continue
        const [column, text] = [get(cell, 'r').replace(/\d+/, ''), textOf(formula)]
        const earlier = before.get(column)
        texts.set(column, text)
        // Whether each row has this formula for itself: it was filled down from above, or will be into the new rows.
        const isOfRow = () => row === above || (earlier && moveFormula(earlier, 1, 0) === text)
        if (pushFormula(formula, name, isOfRow))
          taking.push(`${root === sheet.root ? '' : `${name}!`}${get(cell, 'r')}`)
        if (isNewCount(cell, text, root === sheet.root && numberOf(row) >= at)) changed.add(cell)
        // A formula that calculates with lists also stores its own place, in `ref`.
        if (get(formula, 'ref') && root === sheet.root)
          formula.attributes.ref = pushPlace(get(formula, 'ref'), false)
      }
      before = texts
    }
    for (const child of root.children) {
      if (typeof child === 'string' || isNamed(child, 'sheetData')) continue
      for (const kind of ['f', 'formula', 'formula1', 'formula2'])
        for (const each of findDeep(child, kind)) pushFormula(each, name)
    }
  }
  for (const name of findAll(find(book, 'definedNames'), 'definedName')) pushFormula(name, '')
  for (const part of office.names().filter((name) => /^xl\/charts\/chart\d+\.xml$/.test(name))) {
    for (const each of findDeep(office.tree(part), 'f')) pushFormula(each, '')
  }

  /** Moves filters, rules, links and comments. Merged cells don't grow: they would hide the new rows. */
  const pushRanges = (element) => {
    if (typeof element === 'string') return
    for (const name of ['ref', 'sqref']) {
      const places = get(element, name)?.split(' ')
      if (places)
        element.attributes[name] = places
          .map((place) => pushPlace(place, isBeside(place) && !isNamed(element, 'mergeCell')))
          .join(' ')
    }
    element.children.forEach(pushRanges)
  }
  for (const child of sheet.root.children) if (!isNamed(child, 'sheetData')) pushRanges(child)
  for (const { type, target } of office.relations(sheet.part)) {
    if (type === 'table' || type === 'comments') pushRanges(office.tree(target))
    if (type === 'drawing')
      for (const row of findDeep(office.tree(target), 'row')) {
        // Pictures and charts count rows from 0.
        const number = Number(textOf(row))
        if (number >= at - 1) row.children = [String(number + shift)]
      }
  }
  return taking
}

/**
 * Whether a formula such as ROW()-1 has another result, since it has moved, or what it names. One that reads its own cell keeps
 * the number that was given once.
 */
function isNewCount(cell, before, hasMoved) {
  const formula = textOf(find(cell, 'f'))
  if (!/\bROW\(/i.test(formula)) return false
  const isOther = formula !== before || (hasMoved && /\bROW\(\s*\)/i.test(formula))
  // ROW(A5) only asks for the place.
  const read = formula.replaceAll('$', '').replace(/\bROW\([^()]*\)/gi, '')
  return isOther && !new RegExp(`\\b${get(cell, 'r')}\\b`, 'i').test(read)
}

/** Reads the cells of a sum such as "B2+B3+B4". */
export function readSum(formula) {
  const cells = formula.split('+').map(parseCell)
  const [first] = cells
  const isSum =
    cells.length > 1 &&
    first &&
    cells.every((cell, index) => cell?.column === first.column && cell.row === first.row + index)
  return isSum ? cells : undefined
}

/** The new rows as further cells of a sum that ends right above them, such as "+B5+B6". */
function continueSum(formula, at, count) {
  const last = readSum(formula)?.at(-1)
  if (last?.row !== at - 1) return ''
  return Array.from({ length: count }, (_, index) => `+${toLetters(last.column)}${at + index}`).join('')
}

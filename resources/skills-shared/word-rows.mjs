/** Adds rows to the tables of Word documents. */
import { Refusal } from './command-line.mjs'
import { writeLines } from './office-texts.mjs'
import { directTexts } from './word-language.mjs'
import { find, findAll, findDeep, isNamed, isSwitchedOn, textOf } from './xml.mjs'

/**
 * Adds rows below the one in which `paragraph` stands, with its looks. Each row of `rows` is a list with a text for each
 * cell.
 */
export function addRows(root, paragraph, rows, name) {
  const around = findPath(root, paragraph)
  const row = around.findLast((element) => isNamed(element, 'tr'))
  if (!row) throw new Refusal(`"${name}" stands in no table, so no rows can be put below it.`)
  // Some programs wrap the cells that are to be filled in with an `sdt` element.
  const cells = row.children.flatMap((child) =>
    isNamed(child, 'tc') ? child : findAll(find(child, 'sdtContent'), 'tc'),
  )
  const isRow = (each) =>
    Array.isArray(each) && each.length === cells.length && each.every((text) => typeof text === 'string')
  if (!Array.isArray(rows) || !rows.every(isRow)) {
    throw new Refusal(
      `What is put below "${name}" must be a list of rows, each a list of ${cells.length} texts: one for each cell, "" for none.`,
    )
  }
  const settings = findAll(row, 'trPr').map((each) => ({
    ...each,
    children: each.children.filter(
      (child) => !['ins', 'del', 'tblHeader'].some((mark) => isNamed(child, mark)),
    ),
  }))
  const added = rows.map((texts) => ({
    name: row.name,
    attributes: {},
    children: [
      ...findAll(row, 'tblPrEx'),
      ...settings,
      ...cells.map((cell, index) => fill(cell, texts[index])),
    ].map((each) => structuredClone(each)),
  }))
  for (const paragraph of added.flatMap((each) => [...findDeep(each, 'p')]))
    directTexts({ children: [paragraph] }, isSwitchedOn(find(paragraph, 'pPr'), 'bidi'))
  const { children } = around[around.indexOf(row) - 1]
  children.splice(children.indexOf(row) + 1, 0, ...added)
}

/** A cell that looks like another one, with a text of its own. */
function fill(cell, text) {
  const [paragraph] = findDeep(cell, 'p')
  const run = [...findDeep(cell, 'r')].find((each) => textOf(each).trim())
  const look = find(run, 'rPr') ?? find(paragraph, 'pPr', 'rPr')
  const prefix = cell.name.slice(0, -2)
  const made = (name, children, attributes = {}) => ({ name: prefix + name, attributes, children })
  // A placeholder is grey: the new text does not take over its look.
  const looks =
    look?.children.filter((child) => !/placeholder/i.test(Object.values(child.attributes).join())) ?? []
  const node = made('t', [], { 'xml:space': 'preserve' })
  const written = made('r', [made('rPr', looks), node])
  writeLines(node, written, undefined, text)
  return {
    ...cell,
    attributes: {},
    children: [
      ...findAll(cell, 'tcPr').map((each) => ({
        ...each,
        // A cell that is joined with those above goes on in the new row, unless there is something to say.
        children: each.children.flatMap((child) =>
          isNamed(child, 'vMerge') ? (text ? [] : { ...child, attributes: {} }) : child,
        ),
      })),
      made('p', [...findAll(paragraph, 'pPr'), ...(text ? [written] : [])]),
    ],
  }
}

/** All elements around another one, from the outermost on. */
function findPath(root, element) {
  for (const child of root.children) {
    if (child === element) return [root]
    const path = typeof child === 'object' ? findPath(child, element) : []
    if (path.length) return [root, ...path]
  }
  return []
}

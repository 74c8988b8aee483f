/** Calculates anew what depends on changed texts of a workbook: cells that show the text of others, or count them. */
import { calculateWorkbook } from './calculate-workbook.mjs'
import { openSheets, readStrings, writeValue } from './workbook.mjs'
import { find, get, textOf } from './xml.mjs'

const FORMULA = /<(?:\w+:)?f[\s/>]/

/**
 * `formulas`: those whose texts were changed. `before`: the texts that cells shared. `reopen` opens the workbook as it was.
 * Answers a line for each figure that has changed, since words of another language should change no sum.
 */
export async function renewResults(office, formulas, before, reopen) {
  // Workbooks without formulas need no calculation: many large ones only hold data.
  if (!openSheets(office).some(({ part }) => FORMULA.test(office.read(part).toString('utf8')))) return []
  const strings = readStrings(office)
  const isNew = (cell) => {
    const [type, formula] = [get(cell, 't'), find(cell, 'f')]
    // A shared formula has its text in the first of its cells, so any of them may be among the changed ones.
    if (formula) return formulas.has(formula) || (formulas.size > 0 && get(formula, 't') === 'shared')
    const index = Number(textOf(find(cell, 'v')))
    return type === 'inlineStr' || (type === 's' && strings[index] !== before[index])
  }
  const suspects = new Map()
  for (const { place, cell, stored, value } of calculateAll(office, strings, isNew)) {
    const isFigure = [stored, value].some((each) => typeof each === 'number')
    if (value !== undefined && isFigure && value !== stored) suspects.set(place, { cell, value })
  }
  if (!suspects.size) return []
  // The old results are calculated as well: those in the file may be missing or out of date.
  const old = await reopen()
  return calculateAll(old, before, (_, place) => suspects.has(place)).flatMap(({ place, value: earlier }) => {
    const { cell, value } = suspects.get(place) ?? {}
    if (earlier === undefined || !cell || show(earlier) === show(value)) return []
    return `${place}: ${show(value)}, before ${show(earlier)}: =${textOf(find(cell, 'f'))}`
  })
}

function calculateAll(office, strings, isChanged) {
  const sheets = openSheets(office).map(({ name, part }) => ({ name, part, root: office.tree(part) }))
  return calculateWorkbook(office, sheets, strings, isChanged)
}

const show = (value) => value?.error ?? writeValue(value)

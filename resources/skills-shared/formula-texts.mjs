/**
 * Formulas look for texts in cells (`SUMIF(A:A,"Sales",B:B)`), and some cells only take texts from a list. When a cell's
 * text is changed, formulas and lists have to name the new one: else sums become 0.
 */
import { calculateWhenOpened } from './workbook.mjs'
import { findDeep, textOf } from './xml.mjs'

const PART = /^xl\/(?:workbook|worksheets\/[^/]+)\.xml$/
/** Whether a sheet has a formula with a text in it. Most have none, and large ones take long to read as a tree. */
const NAMES_TEXT = /<(?:\w+:)?(?:f|formula\d?|definedName)\b[^>]*>[^<]*(?:"|&quot;)/

/** `changes` has the new texts by the old ones. Answers the formulas that were changed. */
export function renameInFormulas(office, changes) {
  const renamed = new Set()
  // Spreadsheets take "OFFEN" and "offen" for the same.
  const inAnyCase = new Map([...changes].map(([old, text]) => [old.toLowerCase(), text]))
  const findNew = (text) => changes.get(text) ?? inAnyCase.get(text.toLowerCase())
  // In a condition such as "<>paid", only the word behind the sign is replaced.
  const rename = (text) => {
    const [, sign, word] = /^(<>|=|)(.+)$/s.exec(text)
    const found = findNew(word)
    return found === undefined ? undefined : sign + found
  }
  const renameList = (text) =>
    text
      .split(',')
      .map((item) => findNew(item.trim()) ?? item)
      .join(',')
  for (const part of office.names().filter((name) => PART.test(name))) {
    if (!NAMES_TEXT.test(office.read(part).toString('utf8'))) continue
    // A rule that colours cells by their text also names that text in an attribute.
    for (const { attributes } of findDeep(office.tree(part), 'cfRule'))
      if (attributes.text) attributes.text = findNew(attributes.text) ?? attributes.text
    for (const kind of ['f', 'formula', 'formula1', 'formula2', 'definedName']) {
      for (const formula of findDeep(office.tree(part), kind)) {
        const text = textOf(formula)
        const isList = kind === 'formula1' && /^"[^"]*"$/.test(text)
        const changed = changeTexts(
          text,
          (inner) => rename(inner) ?? (isList ? renameList(inner) : undefined),
        )
        if (changed === text) continue
        formula.children = [changed]
        renamed.add(formula)
      }
    }
  }
  calculateWhenOpened(office.tree(office.main))
  return renamed
}

/** Functions whose texts are never looked for in cells, such as the "M" of months, formats, or names of places. */
const OWN_WORDS = new Set([
  'CELL',
  'CONVERT',
  'DATEDIF',
  'DATEVALUE',
  'INDIRECT',
  'INFO',
  'TEXT',
  'TIMEVALUE',
])

/** `change` gets each text in a formula that may also stand in a cell, and answers another one or nothing. */
function changeTexts(formula, change) {
  const calls = []
  return formula.replace(/"((?:[^"]|"")*)"|'(?:[^']|'')*'|([\w.]*)\(|\)/g, (part, text, name) => {
    if (name !== undefined) calls.push(name.toUpperCase())
    else if (part === ')') calls.pop()
    const found = text && !OWN_WORDS.has(calls.at(-1)) ? change(text.replaceAll('""', '"')) : undefined
    return found === undefined ? part : `"${found.replaceAll('"', '""')}"`
  })
}

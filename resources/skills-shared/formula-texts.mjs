/**
 * Formulas look for texts in cells (`SUMIF(A:A,"Sales",B:B)`), and cells take one of a list. Once these texts are changed,
 * both have to name the new ones: else sums become 0.
 */
import { calculateWhenOpened } from './workbook.mjs'
import { findDeep, textOf } from './xml.mjs'

const PART = /^xl\/(?:workbook|worksheets\/[^/]+)\.xml$/
/** Most sheets are large and have none. */
const NAMES_TEXT = /<(?:\w+:)?(?:f|formula\d?|definedName)\b[^>]*>[^<]*(?:"|&quot;)/

/** `changes` has the new texts by the old ones. */
export function renameInFormulas(office, changes) {
  const rename = (text) => changes.get(text)
  const renameList = (text) =>
    text
      .split(',')
      .map((item) => rename(item.trim()) ?? item)
      .join(',')
  for (const part of office.names().filter((name) => PART.test(name))) {
    if (!NAMES_TEXT.test(office.read(part).toString('utf8'))) continue
    for (const kind of ['f', 'formula', 'formula1', 'formula2', 'definedName']) {
      for (const formula of findDeep(office.tree(part), kind)) {
        const text = textOf(formula)
        const isList = kind === 'formula1' && /^"[^"]*"$/.test(text)
        const changed = text.replace(/"((?:[^"]|"")*)"/g, (all, inner) => {
          const found = rename(inner.replaceAll('""', '"')) ?? (isList ? renameList(inner) : undefined)
          return found === undefined ? all : `"${found.replaceAll('"', '""')}"`
        })
        if (changed !== text) formula.children = [changed]
      }
    }
  }
  calculateWhenOpened(office.tree(office.main))
}

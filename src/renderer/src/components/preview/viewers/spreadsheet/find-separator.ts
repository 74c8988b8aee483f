import { findDeclared } from '../../../../../../../resources/skills-shared/csv.mjs'

/**
 * When two signs fit equally many rows, the earlier one here is taken. Commas come last, since many countries write "3,50".
 */
const SEPARATORS = ['\t', ';', ',']
const MOST_ROWS = 100

/** Which sign parts the fields of a text, and where its first row begins. */
export function findSeparator(text: string, isTabbed: boolean): { separator: string; begin: number } {
  const declared = findDeclared(text)
  if (declared) return declared
  const begin = text.startsWith('\ufeff') ? 1 : 0
  if (isTabbed) return { separator: '\t', begin }
  const rows = countSigns(text)
  let separator = ','
  let most = 0
  for (const sign of SEPARATORS) {
    const count = countAlike(rows.map((counts) => counts.get(sign)))
    if (count > most) separator = sign
    most = Math.max(most, count)
  }
  return { separator, begin }
}

/** In how many rows the sign stands equally often. */
function countAlike(counts: (number | undefined)[]): number {
  const alike = new Map<number, number>()
  for (const count of counts) if (count) alike.set(count, (alike.get(count) ?? 0) + 1)
  return Math.max(0, ...alike.values())
}

/** How often each sign stands in the first rows, outside of quotes. */
function countSigns(text: string): Map<string, number>[] {
  const rows = [new Map<string, number>()]
  const pattern = /["\t;,\r\n]/g
  let start = 0
  for (let found = pattern.exec(text); found && rows.length <= MOST_ROWS; found = pattern.exec(text)) {
    const [sign] = found
    const row = rows.at(-1)
    if (sign === '"') {
      pattern.lastIndex = findClosingQuote(text, found.index, start) + 1
      continue
    }
    start = pattern.lastIndex
    if (SEPARATORS.includes(sign)) row?.set(sign, (row.get(sign) ?? 0) + 1)
    else rows.push(new Map())
  }
  return rows
}

/**
 * Finds the quote that closes the one at `open`, in the field that begins at `start`; answers the end of the text when there
 * is none. For a sign of inches (`TV 55" black`) it answers `open` itself: such a sign would otherwise take all rows up to
 * the next quote into its field.
 */
export function findClosingQuote(text: string, open: number, start: number): number {
  let at = text.indexOf('"', open + 1)
  while (at >= 0 && text.charAt(at + 1) === '"') at = text.indexOf('"', at + 2)
  const closing = at < 0 ? text.length : at
  const isInside = open > start && text.slice(start, open).trim() !== ''
  const isPlain = isInside && (/\d/.test(text.charAt(open - 1)) || /[\r\n]/.test(text.slice(open, closing)))
  return isPlain ? open : closing
}

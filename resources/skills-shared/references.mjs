/** The places that a formula names, and what becomes of them when it or they move. */
import { toColumn, toLetters } from './cells.mjs'

const CELL = String.raw`\$?[A-Z]{1,3}\$?[1-9]\d{0,6}`
const AREA = String.raw`${CELL}(?::${CELL})?|\$?[A-Z]{1,3}:\$?[A-Z]{1,3}|\$?\d+:\$?\d+`
/** The sheet of a place. One name may stand for several sheets, such as "January:March". */
const SHEET = String.raw`'(?:[^']|'')+'|(?:\[\d+\])?[\p{L}_][\p{L}\p{N}_.]*(?::[\p{L}_][\p{L}\p{N}_.]*)?`
/**
 * The parts of a formula: texts, references, columns of tables, and other words. Only references fill the groups of the
 * pattern.
 */
const PARTS = new RegExp(
  String.raw`"(?:[^"]|"")*"|(?:(${SHEET})!)?(${AREA})(?![\p{L}\p{N}_.(\[!])|\[(?:[^\[\]]|\[[^\[\]]*\])*\]|[\p{L}\p{N}_.$\\]+`,
  'giu',
)

/** Calls `change` with each area that a formula names and the sheet before it. If that returns nothing, the area is gone. */
export function changeReferences(formula, change) {
  return formula.replace(PARTS, (whole, sheet, area) => {
    if (!area) return whole
    const name = sheet?.startsWith("'") ? sheet.slice(1, -1).replaceAll("''", "'") : sheet
    const changed = change(area, name)
    return changed === area ? whole : `${sheet ? `${sheet}!` : ''}${changed ?? '#REF!'}`
  })
}

/** The formula as it reads when it is copied so many rows and columns further on; places with "$" stay. */
export const moveFormula = (formula, rows, columns) =>
  changeReferences(formula, (area) => {
    const corners = area.split(':').map((corner) => {
      const [, fixedColumn, letters, fixedRow, digits] = /^(\$?)([A-Z]*)(\$?)(\d*)$/i.exec(corner)
      const column = letters && !fixedColumn ? toColumn(letters) + columns : undefined
      // In whole rows, such as $3:$3, the pattern takes the "$" for the column's.
      const row = digits && !(letters ? fixedRow : fixedColumn) ? Number(digits) + rows : undefined
      if (column < 1 || row < 1) return undefined
      return fixedColumn + (column === undefined ? letters : toLetters(column)) + fixedRow + (row ?? digits)
    })
    return corners.includes(undefined) ? undefined : corners.join(':')
  })

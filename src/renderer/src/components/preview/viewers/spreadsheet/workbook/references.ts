/** The cells that a formula names, and what becomes of them when it or they move. */
import { columnLetters, readCellName } from './cell-name.ts'

const CELL = String.raw`\$?[A-Z]{1,3}\$?[1-9]\d{0,6}`
const AREA = String.raw`${CELL}(?::${CELL})?|\$?[A-Z]{1,3}:\$?[A-Z]{1,3}|\$?\d+:\$?\d+`
const SHEET = String.raw`'(?:[^']|'')+'|(?:\[\d+\])?[\p{L}_][\p{L}\p{N}_.]*`
/** Texts, references, columns of tables, and other words: only the second kind has groups. */
const PARTS = new RegExp(
  String.raw`"(?:[^"]|"")*"|(?:(${SHEET})!)?(${AREA})(?![\p{L}\p{N}_.(\[!])|\[(?:[^\[\]]|\[[^\[\]]*\])*\]|[\p{L}\p{N}_.$\\]+`,
  'gu',
)

/** `change` gets the area and the sheet that stands before it; without an answer the area is gone. */
export function changeReferences(
  formula: string,
  change: (area: string, sheet: string | undefined) => string | undefined,
): string {
  return formula.replace(PARTS, (whole, sheet: string | undefined, area: string | undefined) => {
    if (!area) return whole
    const name = sheet?.startsWith("'") ? sheet.slice(1, -1).replaceAll("''", "'") : sheet
    const changed = change(area, name)
    return changed === area ? whole : `${sheet ? `${sheet}!` : ''}${changed ?? '#REF!'}`
  })
}

/** What a formula says in a cell so many rows and columns further on. */
export const moveFormula = (formula: string, rows: number, columns: number) =>
  changeReferences(formula, (area) => {
    const corners = area.split(':').map((corner) => {
      const [, fixedColumn = '', letters = '', fixedRow = '', digits = ''] =
        /^(\$?)([A-Z]*)(\$?)(\d*)$/.exec(corner) ?? []
      const column =
        letters && !fixedColumn ? (readCellName(`${letters}1`)?.column ?? 0) + columns : undefined
      // Of a whole row, such as 3:3 or $3:$3, the sign before the number is taken for the column's.
      const row = digits && !(letters ? fixedRow : fixedColumn) ? Number(digits) + rows : undefined
      if ((column ?? 0) < 0 || (row ?? 1) < 1) return undefined
      return (
        fixedColumn + (column === undefined ? letters : columnLetters(column)) + fixedRow + (row ?? digits)
      )
    })
    return corners.includes(undefined) ? undefined : corners.join(':')
  })

/** Rows that are taken out of a sheet, counted from 0 and in their order. */
export function createRemoval(removed: number[]) {
  /** How many go before this one. */
  const countBefore = (row: number) => {
    let low = 0
    let high = removed.length
    while (low < high) {
      const middle = (low + high) >> 1
      if ((removed[middle] ?? 0) < row) low = middle + 1
      else high = middle
    }
    return low
  }
  const isRemoved = (row: number) => removed[countBefore(row)] === row
  const moveRow = (row: number) => row - countBefore(row)

  /** Where an area lies afterwards; nothing when all of it is gone. */
  const moveArea = (area: string): string | undefined => {
    const numbers = area.match(/\d+/g)?.map((digits) => Number(digits) - 1) ?? []
    const [first, last = first] = numbers
    if (first === undefined || last === undefined) return area
    const from = moveRow(first)
    const to = moveRow(last) - (isRemoved(last) ? 1 : 0)
    if (to < from) return undefined
    const moved = [from, to]
    return area.replace(/\d+/g, () => String((moved.shift() ?? 0) + 1))
  }
  return { isRemoved, moveRow, moveArea }
}

export type Removal = ReturnType<typeof createRemoval>

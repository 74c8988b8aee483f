import { toLetters } from '../../../../../../../../resources/skills-shared/cells.mjs'

/** The place of a cell that workbooks name like "AB12". Row and column are counted from 0. */
export interface CellPlace {
  row: number
  column: number
}

export function readCellName(name: string): CellPlace | undefined {
  const found = /^([A-Z]{1,3})([1-9]\d{0,6})$/.exec(name)
  if (!found) return undefined
  const [, letters = '', digits] = found
  let column = 0
  for (const letter of letters) column = column * 26 + letter.charCodeAt(0) - 64
  return { row: Number(digits) - 1, column: column - 1 }
}

export const cellName = (row: number, column: number) => `${toLetters(column + 1)}${row + 1}`

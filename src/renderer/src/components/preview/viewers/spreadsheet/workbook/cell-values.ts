/** What the user has put into cells. */
import type { FormattedValue } from '../formats/find-format.ts'

/** Texts stay texts, even if they look like a number. */
export type CellValue = string | number | FormattedValue

export const plainValue = (value: CellValue) => (typeof value === 'object' ? value.value : value)

/** By row and column, counted from 0. */
export type CellValues = ReadonlyMap<number, ReadonlyMap<number, CellValue>>

/**
 * A formula for several cells cannot be replaced in one of them: the next program that opens the file would calculate the
 * old value again.
 */
export const refuseFormulaOfMany = (row: number) =>
  new Error(`The formula in row ${row + 1} stands for several cells and cannot be replaced here.`)

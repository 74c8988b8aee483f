/** Calculates what depends on changed cells, as the skill for workbooks does: by the same functions. */
import { calculate, readError } from '../../../../../../../../resources/skills-shared/calculate.mjs'
import { toShown } from '../../../../../../../../resources/skills-shared/formula.mjs'
import type { CellValues } from './cell-values.ts'

/** What a formula comes to. An error such as #N/A is an object. */
export type Result = string | number | boolean | { error: string }

/** Here rows and columns are counted from 1. */
export interface ModelCell {
  row: number
  column: number
  value: Result | null
  /** The formula with places where the file has names of table columns. */
  formula?: string | undefined
  /** The formula as it stands in the file. */
  ownFormula?: string | undefined
  isChanged: boolean
  /** Its formula has no result yet. */
  isUnknown?: boolean
}

export interface ModelSheet {
  name: string
  cells: ModelCell[]
}

export interface CalculatedCell {
  cell: ModelCell
  /** Undefined for a formula that only a spreadsheet program can calculate. */
  value?: Result
}

/** Called again and again, to say that the work goes on. */
export type OnStep = () => void

/** What formulas have come to, by the index of their sheet. */
export type Results = ReadonlyMap<number, CellValues>

export function calculateCells(
  sheets: ModelSheet[],
  names: Map<string, string>,
  options: { areCellsGone: boolean; starts1904: boolean; onStep?: OnStep | undefined },
): CalculatedCell[][] {
  const model = new Map(
    sheets.map(({ name, cells }) => {
      const rows = new Map<number, Map<number, ModelCell>>()
      for (const cell of cells) {
        const row = rows.get(cell.row) ?? new Map<number, ModelCell>()
        rows.set(cell.row, row.set(cell.column, cell))
      }
      return [name, rows]
    }),
  )
  const bySheet = new Map(sheets.map(({ name }) => [name, [] as CalculatedCell[]]))
  for (const { sheet, ...calculated } of calculate(model, names, options)) {
    if (!isKnown(calculated)) bySheet.get(sheet)?.push(calculated)
  }
  return [...bySheet.values()]
}

/** Whether the file already has this result. Programs differ in the last digits, which count as no change. */
function isKnown({ cell, value }: CalculatedCell): boolean {
  if (cell.isUnknown || value === undefined || value === null) return false
  if (typeof value === 'number' && typeof cell.value === 'number') {
    return value.toPrecision(14) === cell.value.toPrecision(14)
  }
  return errorOf(value) === errorOf(cell.value) && (typeof value === 'object' || value === cell.value)
}

const errorOf = (value: Result | null) => (typeof value === 'object' ? value?.error : undefined)

export const asResult = (text: string): Result => readError(text)

/** Turns results into values as the page has them, with rows and columns counted from 0. */
export function showResults(calculated: CalculatedCell[]): CellValues {
  const values = new Map<number, Map<number, string | number>>()
  for (const { cell, value } of calculated) {
    const row = values.get(cell.row - 1) ?? new Map<number, string | number>()
    values.set(cell.row - 1, row.set(cell.column - 1, showResult(value, cell.ownFormula ?? '')))
  }
  return values
}

function showResult(value: Result | undefined, formula: string): string | number {
  if (value === undefined) return showFormula(formula)
  if (typeof value === 'object') return value.error
  return typeof value === 'boolean' ? String(value).toUpperCase() : value
}

/** What has no result yet stands as its formula. */
export const showFormula = (formula: string) => `=${toShown(formula)}`

/** What the grid draws, wherever it comes from. A new object stands for other contents. */
export interface Grid {
  rowCount: number
  /** Of its longest row, and at least one. */
  columnCount: number
  /** Empty where there is none. */
  cell(row: number, column: number): string
  /** What its editor begins with, where the cell shows a part of it. */
  entry(row: number, column: number): string
}

const LETTERS = 26

/** A to Z, then A1 to Z1, A2 to Z2 and so on. */
export function columnName(column: number): string {
  const run = Math.floor(column / LETTERS)
  return String.fromCharCode(65 + (column % LETTERS)) + (run || '')
}

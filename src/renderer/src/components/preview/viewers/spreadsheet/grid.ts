/** The cells that the grid draws, whatever file they come from. Changed contents come as a new object. */
export interface Grid {
  rowCount: number
  /** Of its longest row, and at least one. */
  columnCount: number
  /** The text that is shown, empty where there is no cell. */
  cell(row: number, column: number): string
  /** The text that the cell's editor begins with, which may be more than the cell shows. */
  entry(row: number, column: number): string
}

/**
 * Where a row stands after somebody else has changed the file: the nearest with the same cells, or the same place if rows
 * and columns are as many as before. Nothing when it may be gone.
 */
export function findRowAgain(before: Grid, row: number, now: Grid): number | undefined {
  const { rowCount, columnCount } = now
  const cells = Array.from({ length: Math.max(before.columnCount, columnCount) }, (_, column) =>
    before.entry(row, column),
  )
  const isIt = (place: number) =>
    place >= 0 && place < rowCount && cells.every((text, column) => now.entry(place, column) === text)
  for (let far = 0; far <= Math.max(row, rowCount - row); far++) {
    if (isIt(row + far)) return row + far
    if (isIt(row - far)) return row - far
  }
  return rowCount === before.rowCount && columnCount === before.columnCount ? row : undefined
}

const LETTERS = 26

/** A to Z, then A1 to Z1, A2 to Z2 and so on. */
export function columnName(column: number): string {
  const run = Math.floor(column / LETTERS)
  return String.fromCharCode(65 + (column % LETTERS)) + (run || '')
}

import type { Grid } from './grid.ts'

const NARROWEST = 56
const WIDEST = 280
const SAMPLED_ROWS = 60
/** Columns behind these get the usual width: in a sheet with thousands of them, measuring would take longer than drawing. */
const MOST_FITTED = 500
const USUAL = 112
const PADDING = 20

/**
 * Answers where each column begins, behind the numbers of the rows and their buttons, and where the last one ends. A column
 * is as wide as the texts in its first rows need.
 */
export function placeColumns(grid: Grid): number[] {
  const edges = [Math.max(4, String(grid.rowCount).length) * 7 + 30]
  for (let column = 0; column < grid.columnCount; column++) {
    edges.push((edges[column] ?? 0) + (column < MOST_FITTED ? fitColumn(grid, column) : USUAL))
  }
  return edges
}

function fitColumn(grid: Grid, column: number): number {
  let width = NARROWEST
  for (let row = 0; row < Math.min(SAMPLED_ROWS, grid.rowCount); row++) {
    width = Math.max(width, PADDING + estimateWidth(grid.cell(row, column)))
  }
  return Math.min(WIDEST, Math.ceil(width))
}

/** In pixels, for one line in the font of the interface, whose Chinese characters are twice as wide as its Latin ones. */
function estimateWidth(text: string): number {
  let width = 0
  for (const character of text.slice(0, 50)) width += character > '\u2e7f' ? 13 : 7.6
  return width
}

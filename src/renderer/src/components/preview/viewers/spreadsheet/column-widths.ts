import type { Grid } from './grid.ts'

const NARROWEST = 56
const WIDEST = 280
const SAMPLED_ROWS = 60
/** In a sheet with thousands of columns it would take longer to look than to draw. */
const MOST_FITTED = 500
const USUAL = 112
const PADDING = 20

/**
 * Where each column begins, behind the numbers of the rows, and where the last one ends: as wide as what stands in its
 * first rows needs.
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

/** Of one line in the font of the interface, whose Chinese characters are twice as wide as its Latin ones. */
function estimateWidth(text: string): number {
  let width = 0
  for (const character of text.slice(0, 50)) width += character > '\u2e7f' ? 13 : 7.6
  return width
}

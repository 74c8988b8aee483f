import { type CSSProperties, type MouseEvent, useCallback, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { placeColumns } from './column-widths.ts'
import { columnName, type Grid } from './grid.ts'
import { type SheetChanges, SheetRow } from './SheetRow.tsx'
import { ROW_HEIGHT, useCellsInSight } from './use-cells-in-sight.ts'

interface SheetGridProps {
  grid: Grid
  search: string
  changes: SheetChanges | undefined
}

/** Draws the cells in sight alone, so that a hundred thousand rows scroll like ten. */
export function SheetGrid({ grid, search, changes }: SheetGridProps) {
  const { t } = useTranslation('layout')
  const deleteLabel = t('spreadsheet.deleteRow')
  const area = useRef<HTMLDivElement>(null)
  const [edited, setEdited] = useState<{ row: number; column: number }>()
  // Columns do not move while the user types in them, only when there are more or fewer.
  const [edges, setEdges] = useState(() => placeColumns(grid))
  if (edges.length !== grid.columnCount + 1) setEdges(placeColumns(grid))
  const { look, rows, columns } = useCellsInSight(area, grid.rowCount, edges)
  const drawn = edited && !rows.includes(edited.row) ? [...rows, edited.row] : rows

  const endEdit = useCallback(() => setEdited(undefined), [])
  const edit = ({ target }: MouseEvent) => {
    const cell = target instanceof Element ? target.closest<HTMLElement>('[data-column]') : null
    const row = cell?.closest<HTMLElement>('[data-row]')
    if (changes && cell && row)
      setEdited({ row: Number(row.dataset.row), column: Number(cell.dataset.column) })
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the double click is meant for the cell under it
    <div
      ref={area}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls can be scrolled by keyboard
      tabIndex={0}
      className="sheet-grid"
      style={{ '--sheet-numbers': `${edges[0]}px` } as CSSProperties}
      onScroll={look}
      onDoubleClick={edit}
    >
      <table
        className="sheet-canvas"
        aria-rowcount={grid.rowCount + 1}
        aria-colcount={grid.columnCount + 1}
        style={{
          height: (grid.rowCount + 1) * ROW_HEIGHT,
          width: `calc(${edges.at(-1)}px + var(--sheet-end))`,
        }}
      >
        <thead>
          <tr aria-rowindex={1} className="sheet-head">
            <th scope="col" className="sheet-number">
              #
            </th>
            {columns.map((column) => {
              const left = edges[column] ?? 0
              return (
                <th
                  key={column}
                  scope="col"
                  aria-colindex={column + 2}
                  className="sheet-cell"
                  style={{ left, width: (edges[column + 1] ?? 0) - left }}
                >
                  {columnName(column)}
                </th>
              )
            })}
          </tr>
        </thead>
        <tbody>
          {drawn.map((row) => (
            <SheetRow
              // A row that leaves at one edge comes back at the other with new texts, which is far less work.
              key={edited?.row === row ? 'edited' : row % rows.length}
              grid={grid}
              row={row}
              columns={columns}
              edges={edges}
              search={search}
              editedColumn={edited?.row === row ? edited.column : undefined}
              changes={changes}
              onEditEnd={endEdit}
              deleteLabel={deleteLabel}
            />
          ))}
        </tbody>
      </table>
    </div>
  )
}

import { memo } from 'react'
import { CellEditor, type Step } from './CellEditor.tsx'
import { columnName, type Grid } from './grid.ts'
import { ROW_HEIGHT } from './use-cells-in-sight.ts'

/** More than the widest column shows, and no more than the browser lays out at once. */
const SHOWN_LENGTH = 300
/** Not one that begins with zeros: that is a code. */
const NUMBER = /^(?!0\d)[-+−]?[$€£¥]?[\d., ]*\d[\d., ]*[%$€£¥]?$/

export interface SheetChanges {
  setCell(row: number, column: number, text: string): void
  /** Where the format of the file allows it. */
  deleteRow: ((row: number) => void) | undefined
  undo(): void
  redo(): void
}

interface SheetRowProps {
  id: string
  grid: Grid
  row: number
  columns: number[]
  /** Where each column begins. */
  edges: number[]
  /** In small letters. */
  search: string
  edited: { column: number; onEnd(step?: Step): void } | undefined
  /** Where the keyboard is, if it is in this row. */
  current: { column: number; id: string } | undefined
  /** Without it nothing can be changed. */
  changes: SheetChanges | undefined
  deleteLabel: string
}

export const SheetRow = memo(function SheetRow(props: SheetRowProps) {
  const { id, grid, row, columns, edges, search, edited, current, changes, deleteLabel } = props
  const deleteRow = changes?.deleteRow
  // What is being typed stays, however far the user scrolls meanwhile.
  const drawn = !edited || columns.includes(edited.column) ? columns : [...columns, edited.column]
  const markCurrent = (column: number) =>
    column === current?.column ? { id: current.id, 'data-current': true } : undefined
  return (
    <tr
      id={id}
      aria-rowindex={row + 2}
      className="sheet-row"
      style={{ top: (row + 1) * ROW_HEIGHT }}
      data-row={row}
    >
      <th scope="row" aria-colindex={1} className="sheet-number">
        {row + 1}
      </th>
      {drawn.map((column) => {
        const text = grid.cell(row, column)
        const left = edges[column] ?? 0
        const width = (edges[column + 1] ?? 0) - left
        const isEdited = column === edited?.column && changes
        return (
          <td
            key={column}
            {...markCurrent(column)}
            aria-colindex={column + 2}
            className="sheet-cell"
            style={{ left, width }}
            data-column={column}
            data-edited={isEdited ? true : undefined}
            data-number={NUMBER.test(text.slice(0, 40)) || undefined}
            data-found={(search && text.toLowerCase().includes(search)) || undefined}
          >
            {isEdited ? (
              <CellEditor
                label={`${columnName(column)} ${row + 1}`}
                text={grid.entry(row, column)}
                onSave={(next) => changes.setCell(row, column, next)}
                onEnd={edited.onEnd}
              />
            ) : (
              text.slice(0, SHOWN_LENGTH)
            )}
          </td>
        )
      })}
      {deleteRow && (
        <td aria-colindex={grid.columnCount + 2} className="sheet-delete" data-column={grid.columnCount}>
          <button
            {...markCurrent(grid.columnCount)}
            type="button"
            tabIndex={-1}
            aria-label={`${deleteLabel} ${row + 1}`}
            title={deleteLabel}
            onClick={() => deleteRow(row)}
          />
        </td>
      )}
    </tr>
  )
})

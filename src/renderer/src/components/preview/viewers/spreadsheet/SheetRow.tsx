import { memo } from 'react'
import { CellEditor, type Step } from './CellEditor.tsx'
import { columnName, type Grid } from './grid.ts'
import { ROW_HEIGHT } from './use-cells-in-sight.ts'

/**
 * How many letters of a cell are drawn: more than the widest column shows, and no more than the browser lays out at once.
 */
const SHOWN_LENGTH = 300
/** Numbers stand at the right. What begins with zeros, such as "007", is a code and no number. */
const NUMBER = /^(?!0\d)[-+−]?[$€£¥]?[\d., ]*\d[\d., ]*[%$€£¥]?$/

export interface SheetChanges {
  setCell(row: number, column: number, text: string): void
  /** Undefined where the format of the file does not allow rows to be deleted. */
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
  /** Undefined for a table that can only be read. */
  changes: SheetChanges | undefined
  deleteLabel: string
}

export const SheetRow = memo(function SheetRow(props: SheetRowProps) {
  const { id, grid, row, columns, edges, search, edited, current, changes, deleteLabel } = props
  const deleteRow = changes?.deleteRow
  // The edited cell stays drawn when it is scrolled out of sight, with what is being typed.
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

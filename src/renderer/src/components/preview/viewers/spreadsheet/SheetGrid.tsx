import {
  type CSSProperties,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  useId,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { isRedoKey, isSubmitKey, isUndoKey } from '../../../ui/typing-keys.ts'
import type { Step } from './CellEditor.tsx'
import { placeColumns } from './column-widths.ts'
import { columnName, findRowAgain, type Grid } from './grid.ts'
import { isTyping, moveByKey, type Place } from './grid-keys.ts'
import { refuseCell } from './refuse-cell.ts'
import { type SheetChanges, SheetRow } from './SheetRow.tsx'
import { ROW_HEIGHT, useCellsInSight } from './use-cells-in-sight.ts'

interface EditedCell extends Place {
  /** The contents in which `row` and `column` are the place of this cell. */
  grid: Grid
  /** Somebody else has taken its row out of the file meanwhile. */
  isGone?: boolean
}

interface SheetGridProps {
  grid: Grid
  search: string
  changes: SheetChanges | undefined
}

/**
 * Draws the cells in sight alone, so that a hundred thousand rows scroll like ten. The focus stays on the table, which
 * names its current cell: a focused cell would lose it when it is scrolled away.
 */
export function SheetGrid({ grid, search, changes }: SheetGridProps) {
  const { t } = useTranslation('layout')
  const deleteLabel = t('spreadsheet.deleteRow')
  const area = useRef<HTMLDivElement>(null)
  const table = useRef<HTMLTableElement>(null)
  const id = useId()
  const [edited, setEdited] = useState<EditedCell>()
  const [chosen, setChosen] = useState<Place>({ row: 0, column: 0 })
  // Columns do not move while the user types in them, only when there are more or fewer.
  const [edges, setEdges] = useState(() => placeColumns(grid))
  if (edges.length !== grid.columnCount + 1) setEdges(placeColumns(grid))
  // The file was read again while the user types: another row may stand there now.
  if (edited && edited.grid !== grid) {
    const row = findRowAgain(edited.grid, edited.row, grid)
    setEdited(row === undefined ? { ...edited, grid, isGone: true } : { ...edited, grid, row })
  }
  const { look, reveal, countPageRows, rows, columns } = useCellsInSight(area, grid.rowCount, edges)
  /**
   * Rows share their elements: one that leaves at one edge comes back at the other with new texts, in the same place of the
   * document.
   */
  const placeOf = (row: number) => row % rows.length
  const drawn = rows
    .filter((row) => row !== edited?.row)
    .sort((one, other) => placeOf(one) - placeOf(other))
    .concat(edited?.row ?? [])

  const { rowCount, columnCount } = grid
  const deleteRow = changes?.deleteRow
  // The table may have become smaller since the cell was chosen.
  const current = {
    row: Math.min(chosen.row, rowCount - 1),
    column: Math.min(chosen.column, deleteRow ? columnCount : columnCount - 1),
  }
  const currentId = `${id}-${current.row}-${current.column}`

  const go = (place: Place) => {
    setChosen(place)
    reveal(place.row, place.column)
  }
  const endEdit = (step?: Step) => {
    setEdited(undefined)
    if (!step || !edited) return
    table.current?.focus({ preventScroll: true })
    go({
      row: Math.min(rowCount - 1, edited.row + step.rows),
      column: Math.max(0, Math.min(columnCount - 1, edited.column + step.columns)),
    })
  }
  const pressKey = (event: KeyboardEvent) => {
    // Keys that are pressed in a cell's editor belong to the editor.
    if (event.target !== event.currentTarget || !rowCount) return
    const extent = { rowCount, columnCount, pageRows: countPageRows(), canDelete: deleteRow !== undefined }
    const next = moveByKey(current, event, extent)
    const isEnter = isSubmitKey(event) && !event.repeat
    if (next) {
      event.preventDefault()
      go(next)
    } else if (isUndoKey(event) || isRedoKey(event)) {
      event.preventDefault()
      if (isUndoKey(event)) changes?.undo()
      else changes?.redo()
    } else if (current.column === columnCount) {
      if (!isEnter && event.key !== ' ') return
      event.preventDefault()
      if (!event.repeat) deleteRow?.(current.row)
    } else if (changes && (isEnter || event.key === 'F2' || isTyping(event))) {
      if (!isTyping(event)) event.preventDefault()
      reveal(current.row, current.column)
      // The editor has to be there before the key has its effect: a letter then replaces the cell's text, which is selected.
      flushSync(() => setEdited({ ...current, grid }))
    }
  }
  const comeByKey = ({ target, currentTarget }: FocusEvent) => {
    if (target === currentTarget && target.matches(':focus-visible')) reveal(current.row, current.column)
  }
  const point = (event: MouseEvent) => {
    const place = findPlace(event.target)
    if (!place) return
    setChosen(place)
    if (place.column < columnCount) return
    // The focus goes to the table. On the button of a deleted row, it would pass on to another row's button.
    event.preventDefault()
    table.current?.focus({ preventScroll: true })
  }
  const edit = ({ target }: MouseEvent) => {
    const place = findPlace(target)
    if (changes && place && place.column < columnCount) setEdited({ ...place, grid })
  }
  return (
    <div
      ref={area}
      className="sheet-grid"
      style={{ '--sheet-numbers': `${edges[0]}px` } as CSSProperties}
      onScroll={look}
    >
      <table
        ref={table}
        // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: its cells are chosen and changed by keyboard
        role="grid"
        tabIndex={rowCount ? 0 : -1}
        className="sheet-canvas"
        aria-label={t('spreadsheet.tools')}
        aria-readonly={!changes}
        aria-rowcount={rowCount + 1}
        aria-colcount={columnCount + (deleteRow ? 2 : 1)}
        aria-activedescendant={rowCount ? currentId : undefined}
        style={{ height: (rowCount + 1) * ROW_HEIGHT, width: edges.at(-1) }}
        onKeyDown={pressKey}
        onFocus={comeByKey}
        onMouseDown={point}
        onDoubleClick={edit}
      >
        <thead>
          <tr aria-rowindex={1} className="sheet-head">
            <th scope="col" aria-colindex={1} className="sheet-number">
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
        {/* In the document the rows are out of order. Screen readers get them in their order by `aria-owns`. */}
        <tbody aria-owns={rows.map((row) => `${id}-${row}`).join(' ')}>
          {drawn.map((row) => (
            <SheetRow
              key={edited?.row === row ? 'edited' : placeOf(row)}
              id={`${id}-${row}`}
              grid={grid}
              row={row}
              columns={columns}
              edges={edges}
              search={search}
              edited={edited?.row === row ? { column: edited.column, onEnd: endEdit } : undefined}
              current={current.row === row ? { column: current.column, id: currentId } : undefined}
              changes={changes && edited?.isGone ? { ...changes, setCell: refuseCell } : changes}
              deleteLabel={deleteLabel}
            />
          ))}
        </tbody>
      </table>
    </div>
  )
}

function findPlace(target: EventTarget): Place | undefined {
  const cell = target instanceof Element ? target.closest<HTMLElement>('[data-column]') : null
  const row = cell?.closest<HTMLElement>('[data-row]')
  return cell && row ? { row: Number(row.dataset.row), column: Number(cell.dataset.column) } : undefined
}

/*
 * Joins the text sheet with its toolbar and grid. The search text is kept here, shown as typed in
 * the toolbar and passed to the grid in lower case. Both get ways to edit only while
 * `edit.isPossible`.
 */
import { useState } from 'react'
import type { ViewerProps } from '../../viewer-props.ts'
import { HistoryButtons } from './HistoryButtons.tsx'
import { SheetGrid } from './SheetGrid.tsx'
import { SheetToolbar } from './SheetToolbar.tsx'
import { useTextSheet } from './use-text-sheet.ts'

/** Shows a file with commas or tabs as a table. The panel holds the file's text, marks it as modified and saves it. */
export function TextTable({ filePath, content, onContentChange }: ViewerProps) {
  const [search, setSearch] = useState('')
  const isTabbed = filePath.toLowerCase().endsWith('.tsv')
  // Undone changes stay in `sheet.changes`, and `sheet.index` parts them from those in force: with
  // three changes and an index of 2, undo and redo are both possible.
  const { sheet, edit } = useTextSheet(content, isTabbed, onContentChange)
  return (
    <div className="sheet-view">
      <SheetToolbar
        grid={sheet.grid}
        search={search}
        onSearchChange={setSearch}
        onAddRow={edit.isPossible ? edit.addRow : undefined}
        before={
          edit.isPossible && (
            <HistoryButtons
              edit={edit}
              canUndo={sheet.index > 0}
              canRedo={sheet.index < sheet.changes.length}
            />
          )
        }
      />
      <SheetGrid
        grid={sheet.grid}
        search={search.toLowerCase()}
        changes={edit.isPossible ? edit : undefined}
      />
    </div>
  )
}

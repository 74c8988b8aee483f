import { Redo2, Undo2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../../ui/Button.tsx'
import type { ViewerProps } from '../../viewer-props.ts'
import { SheetGrid } from './SheetGrid.tsx'
import { SheetToolbar } from './SheetToolbar.tsx'
import { useTextSheet } from './use-text-sheet.ts'

/** A file of commas or tabs. The panel holds its text, marks it as modified and saves it. */
export function TextTable({ filePath, content, onContentChange }: ViewerProps) {
  const { t } = useTranslation('layout')
  const [search, setSearch] = useState('')
  const isTabbed = filePath.toLowerCase().endsWith('.tsv')
  const { sheet, edit } = useTextSheet(content, isTabbed, onContentChange)
  const changes = useMemo(
    () => (edit.isPossible ? { setCell: edit.setCell, deleteRow: edit.deleteRow } : undefined),
    [edit],
  )
  return (
    <div className="sheet-view">
      <SheetToolbar
        grid={sheet.grid}
        search={search}
        onSearchChange={setSearch}
        onAddRow={edit.isPossible ? edit.addRow : undefined}
        before={
          edit.isPossible && (
            <>
              <IconButton
                label={t('spreadsheet.undo')}
                icon={<Undo2 />}
                disabled={sheet.index === 0}
                onClick={edit.undo}
              />
              <IconButton
                label={t('spreadsheet.redo')}
                icon={<Redo2 />}
                disabled={sheet.index === sheet.changes.length}
                onClick={edit.redo}
              />
              <hr />
            </>
          )
        }
      />
      <SheetGrid grid={sheet.grid} search={search.toLowerCase()} changes={changes} />
    </div>
  )
}

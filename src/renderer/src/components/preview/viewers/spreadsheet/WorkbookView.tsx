/*
 * Shows a workbook one sheet at a time, with its toolbar, notices and tabs. `useWorkbook` supplies
 * the book and the ways to edit it, and `book.editing` decides which of these reach the toolbar
 * and the grid. Book and sheet arrive separately, so the tabs can already be used while the chosen
 * sheet is still loading.
 */
import { ChartNoAxesColumn, Lock, Save, Sheet, Signature } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../../ui/Button.tsx'
import { ErrorState } from '../../../ui/EmptyState.tsx'
import { Notice } from '../../../ui/Notice.tsx'
import { saveFile } from '../../save-file.ts'
import type { ViewerProps } from '../../viewer-props.ts'
import { HistoryButtons } from './HistoryButtons.tsx'
import { SheetGrid } from './SheetGrid.tsx'
import { SheetTabs } from './SheetTabs.tsx'
import { SheetToolbar } from './SheetToolbar.tsx'
import { useWorkbook } from './use-workbook.ts'

export function WorkbookView(props: ViewerProps) {
  const { t } = useTranslation('layout')
  // Kept here and not in the grid, so the search goes on when another sheet is chosen.
  const [search, setSearch] = useState('')
  const [isSaving, setSaving] = useState(false)
  const { book, error, choose, edit } = useWorkbook(props)
  const editing = book?.editing
  // Undefined means read-only: the buttons for history, saving and new rows vanish together, and
  // the grid gets no way to edit. Rows can be deleted only where `editing` is 'all'. The memo
  // keeps the object the same while the user types a search, as long as `edit` stays the same. It
  // stands above the early returns because hooks must run in each render.
  const changes = useMemo(
    () =>
      editing === 'none' ? undefined : { ...edit, deleteRow: editing === 'all' ? edit.deleteRow : undefined },
    [edit, editing],
  )
  if (error) return <ErrorState className="h-full" title={t('spreadsheet.readFailed')} description={error} />
  if (!book) return <Loading />

  // Undefined until the active sheet has been read; the toolbar then gets `EMPTY` and the grid's
  // place shows `Loading`.
  const sheet = book.sheets[book.active]
  const save = async () => {
    setSaving(true)
    await saveFile(props)
    setSaving(false)
  }
  // The grid's key is the sheet's number, so choosing another sheet mounts a new grid and nothing
  // from the old one's state is carried over.
  return (
    <div className="sheet-view">
      <SheetToolbar
        grid={sheet?.grid ?? EMPTY}
        search={search}
        onSearchChange={setSearch}
        onAddRow={sheet && changes && edit.addRow}
        before={
          changes && (
            <HistoryButtons
              edit={edit}
              canUndo={Boolean(sheet?.past.length)}
              canRedo={Boolean(sheet?.undone.length)}
            />
          )
        }
        after={
          changes && (
            <Button variant="ghost" icon={<Save aria-hidden />} busy={isSaving} onClick={() => void save()}>
              {isSaving ? t('spreadsheet.saving') : t('action.save', { ns: 'common' })}
            </Button>
          )
        }
      />
      {!changes && (
        <Notice className="preview-notice" tone="info" icon={<Lock aria-hidden />}>
          {t('spreadsheet.readOnly')}
        </Notice>
      )}
      {changes && book.isSigned && (
        <Notice className="preview-notice" tone="warning" icon={<Signature aria-hidden />}>
          {t('spreadsheet.signed')}
        </Notice>
      )}
      {book.sheetNames.length > 1 && (
        <SheetTabs names={book.sheetNames} active={book.active} onChoose={(index) => void choose(index)} />
      )}
      {sheet?.read.hasMore && (
        <Notice className="preview-notice" tone="info" icon={<ChartNoAxesColumn aria-hidden />}>
          {t('spreadsheet.hasMore')}
        </Notice>
      )}
      {sheet ? (
        <SheetGrid key={book.active} grid={sheet.grid} search={search.toLowerCase()} changes={changes} />
      ) : (
        <Loading />
      )}
    </div>
  )
}

/**
 * Outside of the component, so that it is the same object in each render.
 */
const EMPTY = { rowCount: 0, columnCount: 1, cell: () => '', entry: () => '' }

function Loading() {
  const { t } = useTranslation('layout')
  return (
    <div role="status" className="sheet-loading">
      <Sheet aria-hidden />
      {t('spreadsheet.loading')}
    </div>
  )
}

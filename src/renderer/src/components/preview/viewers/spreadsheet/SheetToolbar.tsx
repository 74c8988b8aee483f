/*
 * Draws the bar above a table: the caller's own buttons around an optional one that adds a row,
 * then a search field that opens on demand, and the size of the grid. The search text belongs to
 * the caller and only passes through here, while this component itself keeps whether the field is
 * open.
 */
import { Plus, Search } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, IconButton } from '../../../ui/Button.tsx'
import { SearchInput } from '../../../ui/SearchInput.tsx'
import { Toolbar } from '../../../ui/Toolbar.tsx'
import type { Grid } from './grid.ts'

interface SheetToolbarProps {
  /**
   * Only its two counts are read here, and shown as rows×columns.
   */
  grid: Grid
  /** Stays while the search field is hidden, and the cells that it has found stay marked. */
  search: string
  onSearchChange(search: string): void
  /** Without it no row can be added. */
  onAddRow: (() => void) | undefined
  before?: ReactNode
  after?: ReactNode
}

export function SheetToolbar({ grid, search, onSearchChange, onAddRow, before, after }: SheetToolbarProps) {
  const { t } = useTranslation('layout')
  // Toggling this removes the field but leaves `search` alone, so a field that is opened again has
  // the focus and still holds the last text.
  const [isSearching, setSearching] = useState(false)
  return (
    <div className="sheet-toolbar">
      <Toolbar label={t('spreadsheet.tools')}>
        {before}
        {onAddRow && (
          <Button
            variant="ghost"
            icon={<Plus aria-hidden />}
            aria-label={t('spreadsheet.addRow')}
            onClick={onAddRow}
          >
            {t('spreadsheet.row')}
          </Button>
        )}
        {after}
      </Toolbar>
      <span className="flex-1" />
      {isSearching && (
        <SearchInput
          autoFocus
          label={t('spreadsheet.search')}
          placeholder={t('spreadsheet.searchPlaceholder')}
          value={search}
          onValueChange={onSearchChange}
        />
      )}
      <IconButton
        label={t('spreadsheet.search')}
        icon={<Search />}
        aria-pressed={isSearching}
        onClick={() => setSearching(!isSearching)}
      />
      <span className="facts">
        {grid.rowCount}×{grid.columnCount}
      </span>
    </div>
  )
}

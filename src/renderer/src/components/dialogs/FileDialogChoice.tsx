import { useTranslation } from 'react-i18next'
import type { FileDialogRequest } from '#shared/services/dialogs.ts'
import type { FileFilter } from '#shared/services/fs.ts'
import { Input } from '../ui/Input.tsx'
import { Select } from '../ui/Select.tsx'

export interface FileDialogChoiceProps {
  kind: FileDialogRequest['kind']
  /** The path that the button "Choose" would return now. */
  path: string | undefined
  name: string
  onNameChange(name: string): void
  filters: FileFilter[]
  filterIndex: number
  onFilterIndexChange(index: number): void
}

/** What stands before the dialog's buttons: the chosen folder, or the name and type of the file. */
export function FileDialogChoice({
  kind,
  path,
  name,
  onNameChange,
  filters,
  filterIndex,
  onFilterIndexChange,
}: FileDialogChoiceProps) {
  const { t } = useTranslation('dialogs')
  if (kind === 'folder') {
    return (
      // Of a long path the end matters: written from right to left, the beginning is cut off.
      <div dir="rtl" title={path} className="min-w-0 flex-1 truncate text-left text-ink-soft">
        <bdi dir="ltr">{path}</bdi>
      </div>
    )
  }
  return (
    <div className="flex min-w-0 flex-1 gap-2">
      {kind === 'save' && (
        <Input
          autoFocus
          aria-label={t('file.name')}
          placeholder={t('file.name')}
          spellCheck={false}
          value={name}
          onChange={(event) => onNameChange(event.target.value)}
          onFocus={({ currentTarget }) => {
            // The name is selected without its ending, so that typing replaces only the name.
            const end = currentTarget.value.lastIndexOf('.')
            currentTarget.setSelectionRange(0, end > 0 ? end : currentTarget.value.length)
          }}
        />
      )}
      {filters.length > 0 && (
        <Select
          aria-label={t('file.type')}
          className="w-40 shrink-0"
          value={String(filterIndex)}
          onValueChange={(index) => onFilterIndexChange(Number(index))}
          options={filters.map((filter, index) => ({ value: String(index), label: filter.name }))}
        />
      )}
    </div>
  )
}

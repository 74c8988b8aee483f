/*
 * Draws the undo and redo buttons with a divider after them; the history itself is kept by the
 * caller.
 */
import { Redo2, Undo2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../../ui/Button.tsx'

interface HistoryButtonsProps {
  /**
   * Both are handed over as bare click handlers, so they must work without `this`.
   */
  edit: { undo(): void; redo(): void }
  canUndo: boolean
  canRedo: boolean
}

export function HistoryButtons({ edit, canUndo, canRedo }: HistoryButtonsProps) {
  const { t } = useTranslation('layout', { keyPrefix: 'spreadsheet' })
  return (
    <>
      <IconButton label={t('undo')} icon={<Undo2 />} disabled={!canUndo} onClick={edit.undo} />
      <IconButton label={t('redo')} icon={<Redo2 />} disabled={!canRedo} onClick={edit.redo} />
      <hr />
    </>
  )
}

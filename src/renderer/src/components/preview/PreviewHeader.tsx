/*
 * Draws the bar above a previewed file, with its short name, a mark for unsaved edits and the
 * controls that act on it. `state` comes from the preview panel and gives the path, viewer type
 * and view mode, while `file` is the entry among the open files and tells whether there are edits.
 * Clicks change neither of them here: they are passed on to the UI store, `save`, `reloadFile` or
 * `leavePreview`.
 */
import { CodeXml, Eye, RefreshCw, Save, X } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { PreviewPanelState, ViewerType } from '../../stores/ui/preview.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { PanelHeader } from '../ui/PanelHeader.tsx'
import { SegmentedControl } from '../ui/RadioGroup.tsx'
import { shortName } from './file-name.ts'
import { leavePreview } from './leave-file.ts'
import type { OpenFile } from './open-files.ts'
import { reloadFile } from './show-file.ts'
import { useSaveFile } from './use-save-file.ts'

/**
 * Viewer types listed here get the switch between preview and code. For others this header offers
 * no way to change `viewMode`.
 */
const WITH_TWO_VIEWS: ViewerType[] = ['html', 'markdown']

export interface FileHeaderProps {
  state: PreviewPanelState
  /** Undefined until the first look at the file has begun. */
  file: OpenFile | undefined
}

/**
 * While `file` is undefined, the save button is absent and a click on reload does nothing. Closing
 * works even then, since `leavePreview` takes the name from the store. With unsaved edits it only
 * registers the wish to leave, and the panel stays open.
 */
export function PreviewHeader({ state, file }: FileHeaderProps) {
  const { t } = useTranslation('layout')
  const { isSaving, save } = useSaveFile()
  return (
    <PanelHeader
      title={
        <span className="preview-title">
          <span title={state.filePath}>{shortName(state.filePath)}</span>
          {file?.isModified && <small>{t('preview.modified')}</small>}
        </span>
      }
    >
      {WITH_TWO_VIEWS.includes(state.viewerType) && (
        <SegmentedControl
          aria-label={t('preview.view')}
          className="preview-views"
          value={state.viewMode}
          onValueChange={useUIStore.getState().setPreviewViewMode}
          // In a narrow panel the options show only their icons, so the tooltips say their words.
          options={[
            {
              value: 'preview',
              label: t('preview.preview'),
              hint: t('preview.preview'),
              icon: <Eye aria-hidden />,
            },
            {
              value: 'code',
              label: t('preview.code'),
              hint: t('preview.code'),
              icon: <CodeXml aria-hidden />,
            },
          ]}
        />
      )}
      {/* Viewers that work on the file's bytes, such as that of workbooks, have a save button of their own. */}
      {file?.isModified && !file.readsBytes && (
        <Button variant="ghost" icon={<Save aria-hidden />} busy={isSaving} onClick={() => void save(file)}>
          {t('action.save', { ns: 'common' })}
        </Button>
      )}
      <IconButton
        label={t('preview.reload')}
        icon={<RefreshCw />}
        onClick={() => file && void reloadFile(file)}
      />
      <IconButton label={t('action.close', { ns: 'common' })} icon={<X />} onClick={leavePreview} />
    </PanelHeader>
  )
}

import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useUIStore } from '../../stores/ui-store.ts'
import { ResizeHandle } from '../ui/ResizeHandle.tsx'
import { FilePreview } from './FilePreview.tsx'
import './preview.css'

const DEFAULT_WIDTH = 480
const MIN_WIDTH = 320
const MAX_WIDTH = 960

/** One file beside the conversation. Each opening begins at the same width. */
export function PreviewPanel() {
  const { t } = useTranslation('layout')
  const state = useUIStore((ui) => ui.previewPanelState)
  // What it showed stays until the panel has moved out of the window.
  const [shown, setShown] = useState(state)
  if (state && state !== shown) setShown(state)
  const [width, setWidth] = useState(DEFAULT_WIDTH)
  return (
    <div className="preview-panel" style={{ width }}>
      <ResizeHandle
        label={t('preview.width')}
        pane="right"
        value={width}
        min={MIN_WIDTH}
        max={MAX_WIDTH}
        defaultValue={DEFAULT_WIDTH}
        onValueChange={setWidth}
      />
      {shown && <FilePreview {...shown} />}
    </div>
  )
}

import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useUIStore } from '../../stores/ui-store.ts'
import { useRoom } from '../layout/room.ts'
import { ResizeHandle } from '../ui/ResizeHandle.tsx'
import { FilePreview } from './FilePreview.tsx'

const DEFAULT_WIDTH = 480
const MIN_WIDTH = 320
const MAX_WIDTH = 960

/** One file beside the conversation. Each opening begins at the same width. */
export function PreviewPanel() {
  const { t } = useTranslation('layout')
  const state = useUIStore((ui) => ui.previewPanelState)
  // The last file stays visible until the closed panel has moved out of the window.
  const [shown, setShown] = useState(state)
  if (state && state !== shown) setShown(state)
  const [wanted, setWanted] = useState(DEFAULT_WIDTH)
  const max = useRoom(({ widths }) => Math.min(widths.preview, MAX_WIDTH))
  const width = Math.min(wanted, max)
  return (
    <div className="preview-panel" style={{ width }}>
      <ResizeHandle
        label={t('preview.width')}
        pane="right"
        value={width}
        min={MIN_WIDTH}
        max={max}
        defaultValue={DEFAULT_WIDTH}
        onValueChange={setWanted}
      />
      {shown && <FilePreview {...shown} />}
    </div>
  )
}

import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useUIStore } from '../../stores/ui-store.ts'
import { Button } from '../ui/Button.tsx'
import { Dialog } from '../ui/Dialog.tsx'
import { keyOf, shortName } from './file-name.ts'
import { isShown } from './leave-file.ts'
import { type OpenFile, stayInFile, useOpenFiles } from './open-files.ts'
import { saveFile } from './save-file.ts'
import { discardEdits } from './show-file.ts'

/**
 * Asks what becomes of unsaved edits: when the user closes their file, and when another conversation or file has
 * taken its place. Whoever does not answer gets the file back as they left it.
 */
export function UnsavedChangesDialog() {
  const { t } = useTranslation('layout')
  const previewPanelOpen = useUIStore((state) => state.previewPanelOpen)
  const previewPanelState = useUIStore((state) => state.previewPanelState)
  const panel = { previewPanelOpen, previewPanelState }
  // Files of servers can also be open in tabs of their own, outside the preview panel.
  const isSeen = (file: OpenFile) => file.views > 0 || isShown(file, panel)
  const left = useOpenFiles((files) =>
    Object.values(files).find((file) => file.isModified && (file.leave || !isSeen(file))),
  )
  // While the dialog fades out it goes on naming the file.
  const [shown, setShown] = useState(left)
  if (left && left !== shown) setShown(left)
  const [isSaving, setSaving] = useState(false)

  const stay = (file: OpenFile) => {
    stayInFile(file)
    if (isSeen(file)) return
    useUIStore.getState().openFilePreview(file.filePath, 'code', file.sshConnectionId)
  }
  const discard = (file: OpenFile) => {
    file.leave?.()
    discardEdits(file)
  }
  const save = async (file: OpenFile) => {
    setSaving(true)
    const isSaved = await saveFile(file)
    setSaving(false)
    if (isSaved) file.leave?.()
    // After a failed save the dialog closes if the user can see the file. If not, it stays until the edits are safe.
    else stayInFile(file)
  }

  return (
    <Dialog
      open={left !== undefined}
      onOpenChange={() => left && !isSaving && stay(left)}
      size="sm"
      title={t('preview.unsavedChanges')}
      footer={
        left && (
          <>
            <Button disabled={isSaving} onClick={() => discard(left)}>
              {t('preview.discard')}
            </Button>
            <Button variant="primary" busy={isSaving} onClick={() => void save(left)}>
              {t('action.save', { ns: 'common' })}
            </Button>
          </>
        )
      }
    >
      {/* The dialog may open while the user types. The focus goes to its text, so that keys that were meant for the file
         press no button. */}
      <p key={left && keyOf(left)} tabIndex={-1} className="outline-none" ref={(text) => text?.focus()}>
        {t('preview.unsavedChangesDesc', { fileName: shortName(shown?.filePath ?? '') })}
      </p>
    </Dialog>
  )
}

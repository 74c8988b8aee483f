import { useState } from 'react'
import type { FileName } from './file-name.ts'
import { saveFile } from './save-file.ts'

/** Saves a file, and tells while it is being saved, for the state of a save button. */
export function useSaveFile() {
  const [isSaving, setSaving] = useState(false)
  const save = async (name: FileName) => {
    setSaving(true)
    await saveFile(name)
    setSaving(false)
  }
  return { isSaving, save }
}

import { useState } from 'react'
import type { FileName } from './file-name.ts'
import { saveFile } from './save-file.ts'

/** For a button that shows how long it takes. */
export function useSaveFile() {
  const [isSaving, setSaving] = useState(false)
  const save = async (name: FileName) => {
    setSaving(true)
    await saveFile(name)
    setSaving(false)
  }
  return { isSaving, save }
}

import { useState } from 'react'
import { toast } from 'sonner'
import { texts } from '../../../locales/texts.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import type { EntryRow, FileTree } from './file-tree.ts'

const SHOWN_MS = 1200

/** The path within the working folder goes to the message that is being written, the whole one to the clipboard. */
export function useCopyPath(tree: FileTree, root: string) {
  const [copied, setCopied] = useState<string>()

  const copy = async ({ path }: EntryRow) => {
    const [first] = tree.get(root)?.entries ?? []
    const start = first ? first.path.length - first.name.length : 0
    useUIStore.getState().setPendingInsertText(path.slice(start))
    setCopied(path)
    try {
      await navigator.clipboard.writeText(path)
      setTimeout(() => setCopied((current) => (current === path ? undefined : current)), SHOWN_MS)
    } catch {
      setCopied(undefined)
      toast.error(texts.t('answer.copyFailed', { ns: 'chat' }))
    }
  }
  return { copied, copy }
}

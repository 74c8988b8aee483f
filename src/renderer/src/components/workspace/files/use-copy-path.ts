import { isByChat } from '../../../lib/bots/bot-folders.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { useCopyText } from '../../ui/use-copy-text.ts'
import type { EntryRow, FileTree } from './file-tree.ts'

const SHOWN_MS = 1200

/** Puts the path within the working folder into the message that is being written, and the whole path on the clipboard. */
export function useCopyPath(tree: FileTree, root: string, isBesideMessage: boolean) {
  const { copied, copy } = useCopyText(SHOWN_MS)

  const copyPath = ({ path }: EntryRow) => {
    const [first] = tree.get(root)?.entries ?? []
    // A file of a bot's chat is named by its whole path, since the owner's agent works in the folder that is shown above.
    const start = first && !isByChat(root) ? first.path.length - first.name.length : 0
    if (isBesideMessage) useUIStore.getState().setPendingInsertText(path.slice(start))
    return copy(path)
  }
  return { copied, copy: copyPath }
}

/*
 * Builds the menu entries for one row of a server's file tree: two for a file, up to five for
 * anything else. Building them changes nothing; each entry holds a function that starts its work
 * through the caller's `run`. Opening also reports the path through `choose`, and the tree is read
 * again after an archive was made or when the user asks for it.
 */
import {
  Download,
  FolderArchive,
  FolderOpen,
  FolderUp,
  type LucideIcon,
  RefreshCw,
  Upload,
} from 'lucide-react'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { texts } from '../../locales/texts.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import type { MenuEntries } from '../ui/menu-entries.ts'
import type { Run } from '../workspace/files/file-menu.tsx'
import type { EntryRow } from '../workspace/files/file-tree.ts'
import type { useFileTree } from '../workspace/files/use-file-tree.ts'
import { downloadFile, zipFolder } from './transfer-files.ts'
import { uploadFile, uploadFolder } from './uploads/start-upload.ts'

interface RemoteMenuOptions {
  connectionId: string
  files: Pick<ReturnType<typeof useFileTree>, 'expand' | 'refreshDir'>
  run: Run
  choose(path: string): void
  /**
   * Takes the place of the file preview when it is given.
   */
  onOpenFile?: ((entry: DirEntry) => void) | undefined
}

/** What can be done with an entry because it lies on a server. */
export function remoteMenu(
  { entry, parent, depth }: EntryRow,
  { connectionId, files, run, choose, onOpenFile }: RemoteMenuOptions,
): MenuEntries {
  const t = texts.getFixedT(null, 'ssh', 'fileExplorer')
  const { path, name } = entry
  const command = (label: string, Icon: LucideIcon, action: () => unknown) => ({
    label,
    icon: <Icon aria-hidden />,
    // `void` hides the action's promise, so `run` learns that the work has begun but not when it
    // ends.
    onSelect: () => run(() => void action()),
  })
  if (entry.type === 'file') {
    const open = () => {
      choose(path)
      if (onOpenFile) onOpenFile(entry)
      else useUIStore.getState().openFilePreview(path, undefined, connectionId)
    }
    // Files leave here, so everything below applies to any other type of entry.
    return [
      command(t('open'), FolderOpen, open),
      command(t('download'), Download, () => downloadFile(connectionId, { path, name })),
    ]
  }
  const open = () => {
    choose(path)
    return files.expand(path)
  }
  // The archive lies beside the folder, so it is the parent's list that has to be read again, and
  // only if `zipFolder` reports success.
  const zip = async () => {
    if (await zipFolder(connectionId, path)) await files.refreshDir(parent)
  }
  // A row with a negative depth, the root, gets `false` in the first two places and keeps the
  // other three commands.
  return [
    // The root is open already, and an archive beside it would not be shown.
    depth >= 0 && command(t('open'), FolderOpen, open),
    depth >= 0 && command(t('zipDir'), FolderArchive, zip),
    command(t('uploadFile'), Upload, () => uploadFile(connectionId, path)),
    command(t('uploadFolder'), FolderUp, () => uploadFolder(connectionId, path)),
    command(t('refresh'), RefreshCw, () => files.refreshDir(path)),
  ]
}

import type { OrFailed } from '../answers.ts'
import type { PackedFolder } from './file-operations.ts'
import type { FileFilter } from './fs.ts'

/** File dialogs are drawn by the page when the host asks for one. */
export interface DialogService {
  answer(args: { id: string; path: string | null }): void
  /** A link that leads to a folder is listed as a folder. */
  listFolder(args: { path: string }): OrFailed<PackedFolder>
}

export interface DialogEvents {
  requested: FileDialogRequest
  /** The host no longer waits for an answer. */
  withdrawn: { id: string }
}

export interface FileDialogRequest {
  id: string
  kind: 'folder' | 'open' | 'save'
  /** The folder to start in, or for "save" the proposed path. */
  defaultPath?: string
  filters?: FileFilter[]
}

import type { ComponentType } from 'react'
import type { WorkingFolder } from '../components/folder-dialog/working-folder.ts'

export interface FolderSourceProps {
  chosen: WorkingFolder | undefined
  /** Also closes the dialog. */
  onChoose(folder: WorkingFolder): void
}

interface FolderSource {
  id: 'ssh'
  component: ComponentType<FolderSourceProps>
}

/** Where a working folder can be chosen besides this machine: the sections below its own in the dialog. */
export const folderSources: FolderSource[] = []

import type { ComponentType } from 'react'
import type { FolderSourceProps } from '../components/folder-dialog/working-folder.ts'

interface FolderSource {
  id: 'ssh'
  component: ComponentType<FolderSourceProps>
}

/** Where a working folder can be chosen besides this machine: the sections below its own in the dialog. */
export const folderSources: FolderSource[] = []

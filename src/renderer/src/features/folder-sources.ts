import type { ComponentType } from 'react'
import type { FolderSourceProps } from '../components/folder-dialog/working-folder.ts'
import { SshFolders } from '../components/ssh/folders/SshFolders.tsx'

interface FolderSource {
  id: 'ssh'
  component: ComponentType<FolderSourceProps>
}

/** Where a working folder can be chosen besides this machine: the sections below its own in the dialog. */
export const folderSources: FolderSource[] = [{ id: 'ssh', component: SshFolders }]

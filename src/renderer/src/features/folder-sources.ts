import type { FolderSourceProps } from '../components/folder-dialog/working-folder.ts'
import { loadOnUse, type View } from './load-on-use.tsx'

interface FolderSource {
  id: 'ssh'
  component: View<FolderSourceProps>
}

/** Where a working folder can be chosen besides this machine: the sections below its own in the dialog. */
export const folderSources: FolderSource[] = [
  {
    id: 'ssh',
    component: loadOnUse(async () => (await import('../components/ssh/folders/SshFolders.tsx')).SshFolders),
  },
]

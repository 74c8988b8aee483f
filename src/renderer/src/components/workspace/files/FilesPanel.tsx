import { FolderPlus } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useChatStore } from '../../../stores/chat-store.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { FileTreePanel } from './FileTreePanel.tsx'
import { SshFilesPanel } from './SshFilesPanel.tsx'

/** The working folder of the conversation on screen, wherever it is. */
export function FilesPanel() {
  const { t } = useTranslation('tavrin')
  const folder = useChatStore((state) => state.getActiveSession()?.workingFolder)
  const connectionId = useChatStore((state) => state.getActiveSession()?.sshConnectionId)
  if (connectionId)
    return <SshFilesPanel key={connectionId} connectionId={connectionId} rootPath={folder ?? ''} />
  // Each folder has a tree of its own, so that none is ever shown under the name of another.
  if (folder) return <FileTreePanel key={folder} root={folder} />
  return <EmptyState icon={<FolderPlus aria-hidden />} title={t('fileTree.selectFolder')} />
}

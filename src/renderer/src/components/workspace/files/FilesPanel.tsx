import { FolderPlus } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useChatStore } from '../../../stores/chat-store.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { FileTreePanel } from './FileTreePanel.tsx'

/** The working folder of the conversation on screen, wherever it is. */
export function FilesPanel() {
  const { t } = useTranslation('tavrin')
  const folder = useChatStore((state) => state.getActiveSession()?.workingFolder)
  const sshConnectionId = useChatStore((state) => state.getActiveSession()?.sshConnectionId)
  // Without a name, a server gives the folder that one gets into there.
  const path = folder || (sshConnectionId && '.')
  if (!path) return <EmptyState icon={<FolderPlus aria-hidden />} title={t('fileTree.selectFolder')} />
  // Each folder has a tree of its own, so that none is ever shown under the name of another.
  return <FileTreePanel key={`${sshConnectionId}\n${path}`} path={path} sshConnectionId={sshConnectionId} />
}

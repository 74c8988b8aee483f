import { FolderPlus } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { findChatBeside } from '../../../lib/bots/bot-folders.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { nameOf } from '../../dialogs/local-paths.ts'
import { FolderSign } from '../../folder-dialog/FolderSign.tsx'
import { useMachineName } from '../../folder-dialog/use-machine-name.ts'
import { RemoteFiles } from '../../ssh/RemoteFiles.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { PanelCaption } from '../../ui/PanelHeader.tsx'
import { FileTreePanel } from './FileTreePanel.tsx'

/** The working folder of the conversation on screen, wherever it is. */
export function FilesPanel() {
  const { t } = useTranslation('tavrin')
  const folder = useChatStore((state) => state.getActiveSession()?.workingFolder)
  const sshConnectionId = useChatStore((state) => state.getActiveSession()?.sshConnectionId)
  // Each folder has a tree of its own, so that none is ever shown under the name of another.
  // On a server, "." is the folder in which one arrives.
  const key = `${sshConnectionId}\n${folder}`
  if (sshConnectionId) return <ServerFolder key={key} root={folder || '.'} connectionId={sshConnectionId} />
  // What a bot's agent has made for the people of its chat lies in a folder beside its owner's.
  const chatFolder = findChatBeside(folder)
  if (folder && chatFolder && chatFolder !== folder)
    return (
      <div className="flex h-full flex-col">
        <FileTreePanel key={key} root={folder} />
        <FileTreePanel key={chatFolder} root={chatFolder} />
      </div>
    )
  if (folder) return <FileTreePanel key={key} root={folder} />
  return <EmptyState icon={<FolderPlus aria-hidden />} title={t('fileTree.selectFolder')} />
}

function ServerFolder({ root, connectionId }: { root: string; connectionId: string }) {
  const machine = useMachineName(connectionId)
  const name = nameOf(root) || root
  return (
    <div className="file-tree">
      <PanelCaption
        icon={<FolderSign sshConnectionId={connectionId} />}
        title={<span title={root}>{machine ? `${machine}: ${name}` : name}</span>}
      />
      <RemoteFiles root={root} connectionId={connectionId} />
    </div>
  )
}

/*
 * Shows where the active conversation works and lets the user copy, change or open that folder.
 * Folder and connection come from the active session in the chat store; without a folder, a single
 * button offers to select one. Choosing and opening both go over IPC: a chosen path is handed to
 * the session, and a failed opening is told in a toast.
 */
import { Check, Copy, ExternalLink, FolderPlus, RefreshCw } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { ipcClient } from '../../../base/ipc/ipc-client.ts'
import { texts } from '../../../locales/texts.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { folderFailure } from '../../dialogs/folder-failure.ts'
import { FolderSign } from '../../folder-dialog/FolderSign.tsx'
import { useMachineName } from '../../folder-dialog/use-machine-name.ts'
import { setSessionFolder, type WorkingFolder } from '../../folder-dialog/working-folder.ts'
import { Button } from '../../ui/Button.tsx'
import { ListRow } from '../../ui/ListRow.tsx'
import { useCopyText } from '../../ui/use-copy-text.ts'

/**
 * Passed to useCopyText, whose `copied` decides between the tick and the copy sign in the row.
 */
const COPIED_MS = 1500

export function FolderSection() {
  const { t } = useTranslation('tavrin')
  // Folder and connection are selected one by one, as plain values. A selector that built an
  // object of both would yield a new one at each change of the store and draw the section again
  // for nothing.
  const folder = useChatStore((state) => state.getActiveSession()?.workingFolder)
  const sshConnectionId = useChatStore((state) => state.getActiveSession()?.sshConnectionId)
  return (
    <section className="workspace-section">
      <h4 className="workspace-heading">{t('context.workingFolder')}</h4>
      {folder ? (
        <>
          <FolderPath path={folder} sshConnectionId={sshConnectionId} />
          <div className="mt-1 flex gap-2">
            <Button size="sm" icon={<RefreshCw />} onClick={() => void chooseFolder()}>
              {t('context.changeFolder')}
            </Button>
            {/* Only a folder of this machine can be opened: a server's path leads to no folder here, or to another one. */}
            {!sshConnectionId && (
              <Button size="sm" icon={<ExternalLink />} onClick={() => void openFolder(folder)}>
                {t('context.open')}
              </Button>
            )}
          </div>
        </>
      ) : (
        <Button className="w-full" icon={<FolderPlus />} onClick={() => void chooseFolder()}>
          {t('context.selectFolder')}
        </Button>
      )}
    </section>
  )
}

async function openFolder(path: string): Promise<void> {
  // A failure comes back as a value here: anything truthy describes what went wrong, and an empty
  // answer means there is nothing to report.
  const failure = await ipcClient.invoke('ShellService.openLocalPath', path)
  if (!failure) return
  const description = folderFailure(failure)
  // This runs outside any component, where the useTranslation hook cannot be called, so the
  // namespace is named with the key.
  toast.error(texts.t('context.openFailed', { ns: 'tavrin' }), { description })
}

/** The dialog offers folders of this machine, wherever the session worked before. */
async function chooseFolder(): Promise<void> {
  // The session is read before the dialog opens: another conversation may be on screen by the time it closes.
  const { activeSessionId } = useChatStore.getState()
  const { path } = await ipcClient.invoke('FsService.selectFolder')
  // A dialog closed without a choice gives no path, and the session keeps the folder it had. Only
  // `path` is handed over, without an sshConnectionId, because the chosen folder lies on this
  // machine even if the old one was on a server.
  if (path && activeSessionId) setSessionFolder(activeSessionId, { path })
}

/**
 * Where the machine has a name, it stands before the path, as in "build:/srv/app"; otherwise the
 * path stands alone. A click copies the bare path, without the machine. The bdi element keeps the
 * path's own reading direction apart from that of the text around it.
 */
function FolderPath({ path, sshConnectionId }: WorkingFolder) {
  const { t } = useTranslation('tavrin')
  const { copied, copy } = useCopyText(COPIED_MS)
  const machine = useMachineName(sshConnectionId)
  return (
    <ListRow
      className="-mx-2"
      title={
        <span className="flex gap-1" title={t('context.clickToCopy')}>
          {machine && <span className="shrink-0">{machine}:</span>}
          <span className="path">
            <bdi>{path}</bdi>
          </span>
        </span>
      }
      icon={<FolderSign sshConnectionId={sshConnectionId} />}
      end={copied ? <Check aria-hidden /> : <Copy aria-hidden className="under-pointer" />}
      onChoose={() => void copy(path)}
    />
  )
}

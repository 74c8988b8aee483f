/*
 * Draws a dialog with the folder in use at the top, then the folders of this machine, then one
 * section for each entry of folderSources. The sections share one contract: they get the chosen
 * folder to mark it, and hand a new one to a common callback that reports it and closes the
 * dialog. Local choices carry only a path. A folder on a server is told apart by its
 * sshConnectionId, so path and connection have to be compared together.
 */
import { Folder, FolderOpen, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { folderSources } from '../../features/folder-sources.ts'
import { nameOf } from '../dialogs/local-paths.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { Dialog } from '../ui/Dialog.tsx'
import { ListRow } from '../ui/ListRow.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { FolderSign } from './FolderSign.tsx'
import './folder-dialog.css'
import { useDesktopFolders } from './use-desktop-folders.ts'
import { useMachineName } from './use-machine-name.ts'
import { findRecentFolders, isSamePath, type WorkingFolder } from './working-folder.ts'

export interface WorkingFolderDialogProps {
  open: boolean
  onOpenChange(open: boolean): void
  /**
   * While this is undefined, the top shows the text for no folder and no local entry is marked.
   */
  chosen: WorkingFolder | undefined
  onChoose(folder: WorkingFolder): void
}

/** Chooses the folder in which agents work. The caller stores the choice. */
export function WorkingFolderDialog({ open, onOpenChange, chosen, onChoose }: WorkingFolderDialogProps) {
  const { t } = useTranslation('chat')
  // Reports the folder before closing, so the caller has the choice by the time it hears that the
  // dialog closes. Local folders and the added sources both go through here, so none of them has
  // to close the dialog itself.
  const choose = (folder: WorkingFolder) => {
    onChoose(folder)
    onOpenChange(false)
  }
  return (
    <Dialog open={open} onOpenChange={onOpenChange} title={t('input.selectFolder')} className="folder-dialog">
      <CurrentFolder folder={chosen} />
      <LocalFolders chosen={chosen} onChoose={choose} />
      {folderSources.map(({ id, component: Source }) => (
        <Source key={id} chosen={chosen} onChoose={choose} />
      ))}
    </Dialog>
  )
}

function CurrentFolder({ folder }: { folder: WorkingFolder | undefined }) {
  const { t } = useTranslation('chat', { keyPrefix: 'composer' })
  // Undefined for a local folder and for a connection that is not among the saved ones. The name
  // is then left out, but the sign still shows a server as long as the folder has a connection id.
  const machine = useMachineName(folder?.sshConnectionId)
  return (
    <section className="folder-current">
      <h3>{t('currentFolder')}</h3>
      <p>
        <FolderSign sshConnectionId={folder?.sshConnectionId} isOpen />
        {machine && <span className="folder-machine">{machine}:</span>}
        {folder ? (
          <span className="path" title={folder.path}>
            <bdi>{folder.path}</bdi>
          </span>
        ) : (
          t('noFolder')
        )}
      </p>
    </section>
  )
}

interface LocalFoldersProps {
  chosen: WorkingFolder | undefined
  onChoose(folder: WorkingFolder): void
}

function LocalFolders({ chosen, onChoose }: LocalFoldersProps) {
  const { t } = useTranslation('chat')
  const { t: common } = useTranslation('common')
  // Passing the function itself makes React call it for the first render only. The rows therefore
  // keep their places while this section is mounted, even if a chat changes in the store
  // meanwhile.
  const [recent] = useState(findRecentFolders)
  // The folders are undefined until a first listing has come, which shows the spinner. An empty
  // list means that the listing is done and shows the note instead.
  const { folders, isRefreshing, refresh } = useDesktopFolders()
  // A folder on a server never marks a local one, even if both have the path /home/ann/app. Letter
  // case makes no difference.
  const isChosen = (path: string) =>
    chosen !== undefined && !chosen.sshConnectionId && isSamePath(chosen.path, path)
  const chooseOther = async () => {
    const { path } = await ipcClient.invoke('FsService.selectFolder')
    // An answer without a path chooses nothing, and the dialog stays open.
    if (path) onChoose({ path })
  }
  return (
    <>
      {recent.length > 0 && (
        <section>
          <h3>{t('composer.recentFolders')}</h3>
          {recent.map((path) => (
            <ListRow
              key={path}
              icon={<Folder aria-hidden />}
              title={nameOf(path) || path}
              description={
                <span className="path block" title={path}>
                  <bdi>{path}</bdi>
                </span>
              }
              isCurrent={isChosen(path)}
              onChoose={() => onChoose({ path })}
            />
          ))}
        </section>
      )}
      <section>
        <header>
          <h3>{t('input.desktopFolders')}</h3>
          <IconButton
            size="sm"
            label={common('action.refresh')}
            icon={<RefreshCw />}
            busy={isRefreshing}
            onClick={() => void refresh()}
          />
        </header>
        <div className="folder-chips">
          {!folders && (
            <span role="status">
              <Spinner /> {t('input.loadingFolders')}
            </span>
          )}
          {folders?.map(({ name, path }) => (
            <Button
              key={path}
              size="sm"
              title={path}
              icon={<Folder aria-hidden />}
              aria-current={isChosen(path) || undefined}
              onClick={() => onChoose({ path })}
            >
              {name}
            </Button>
          ))}
          {folders?.length === 0 && <span>{t('input.noDesktopFolders')}</span>}
          <Button
            size="sm"
            className="folder-other"
            icon={<FolderOpen aria-hidden />}
            // When there are recent folders, the first of them has the focus.
            autoFocus={recent.length === 0}
            onClick={chooseOther}
          >
            {t('input.selectOtherFolder')}
          </Button>
        </div>
      </section>
    </>
  )
}

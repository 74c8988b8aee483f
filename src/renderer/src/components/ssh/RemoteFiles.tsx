/*
 * Shows the folder tree of a server with a path line above it, or the first look until the root is
 * listed. The tree and its loading come from useFileTree, and the chosen folder is kept here. Four
 * hooks act on that tree from outside: one opens the start folder, the others load again after an
 * upload, after a changed host key was trusted and after the connection was edited. A failure that
 * comes once the root is listed appears as a notice above the tree, which stays.
 */
import { ArrowUp, RefreshCw, Unplug } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { sessionFiles } from '../../base/ipc/session-files.ts'
import { forgetRefusedKeys, isKeyTrusted } from '../../stores/ssh/changed-keys.ts'
import { useSshStore } from '../../stores/ssh-store.ts'
import { folderFailure } from '../dialogs/folder-failure.ts'
import { parentOf } from '../dialogs/local-paths.ts'
import { IconButton } from '../ui/Button.tsx'
import { Notice } from '../ui/Notice.tsx'
import { FileTree } from '../workspace/files/FileTree.tsx'
import { useFileTree } from '../workspace/files/use-file-tree.ts'
import '../workspace/files/files.css'
import { FirstLook } from './FirstLook.tsx'
import { remoteMenu } from './remote-menu.tsx'
import './remote-files.css'

interface RemoteFilesProps {
  connectionId: string
  root: string
  /** Opened down to this folder at first. */
  start?: string | undefined
  onOpenFile?: (entry: DirEntry) => void
}

/** The files of a server, below a line with the path of the current folder. */
export function RemoteFiles({ connectionId, root, start, onOpenFile }: RemoteFilesProps) {
  const { t } = useTranslation('ssh')
  const files = useFileTree(root, connectionId)
  const { tree, failed, isLoading, loadRoot } = files
  const [current, setCurrent] = useState(root)
  // On a slow line the user may have chosen another folder by then.
  useStart(files, root, start, (path) => setCurrent((chosen) => (chosen === root ? path : chosen)))
  useUploaded(files, connectionId)
  useTrustedKey(files, connectionId)
  useChangedConnection(files, connectionId)
  const parent = parentOf(current)
  // The root gets a slash at its end before the comparison, so that with the root /srv the folder
  // /srv2 does not count as below it; the root / stays as it is. The button is only marked as
  // disabled, so its click asks for this again.
  const isBelow = current !== root && current.startsWith(root.replace(/\/?$/, '/'))
  // Tells the two views apart: a failure before the first listing takes the whole space, a later
  // one only a notice.
  const isListed = tree.has(root)
  const loadAgain = async () => {
    forgetRefusedKeys()
    // After a refused sign-in the host makes no further attempt for a while, unless a test succeeds. The user may have
    // corrected the server since, so the connection is tested first.
    if (failed?.code === 'SIGN_IN_REFUSED') await useSshStore.getState().testConnection(connectionId)
    await loadRoot()
  }
  return (
    <>
      <div className="remote-path">
        <IconButton
          size="sm"
          label={t('fileExplorer.goUp')}
          icon={<ArrowUp />}
          aria-disabled={!isBelow}
          onClick={() => isBelow && parent && setCurrent(parent)}
        />
        <span className="path" title={current}>
          <bdi>{current}</bdi>
        </span>
        <IconButton
          size="sm"
          label={t('fileExplorer.refresh')}
          icon={<RefreshCw className={isLoading ? 'ui-spinner' : undefined} />}
          aria-disabled={isLoading}
          onClick={() => isLoading || void loadAgain()}
        />
      </div>
      {failed && isListed && (
        <Notice tone="danger" icon={<Unplug aria-hidden />} className="remote-notice">
          {folderFailure(failed)}
        </Notice>
      )}
      {isListed ? (
        <FileTree
          label={t('fileExplorer.title')}
          root={root}
          files={files}
          current={current}
          onChoose={({ path }) => setCurrent(path)}
          onOpenFile={onOpenFile}
          moreActions={(row, run) =>
            remoteMenu(row, { connectionId, files, run, choose: setCurrent, onOpenFile })
          }
        />
      ) : (
        <FirstLook connectionId={connectionId} failed={failed} onRetry={() => void loadAgain()} />
      )}
    </>
  )
}

type Files = ReturnType<typeof useFileTree>

/**
 * Opens the tree down to the start folder once the root is listed, then chooses that folder. If
 * its real path cannot be found or a folder on the way fails, the choice stays as it was.
 */
function useStart(
  files: Files,
  root: string,
  start: string | undefined,
  choose: (path: string) => void,
): void {
  const { place, expand } = files
  const isReady = files.tree.has(root)
  // Read through a ref because `choose` is a new function at each render: as a dependency it would
  // start the effect again and open the folder once more.
  const latest = useRef({ place, expand, choose })
  latest.current = { place, expand, choose }
  useEffect(() => {
    if (!isReady || !start) return
    const open = async () => {
      // The server resolves the path first, since a start such as ~ has no parents to walk up.
      const answer = await sessionFiles(latest.current.place)('realPath', { path: start })
      if (answer.error !== undefined) return
      const way: string[] = []
      // Walks up from the target and puts each parent in front, so that the folders are opened
      // from the top: for /home/ann below / the way is /home, then /home/ann. If the target is the
      // root itself, the way is empty.
      for (let path: string | undefined = answer.path; path && path !== root; path = parentOf(path))
        way.unshift(path)
      // Opens the folders on the way, up to the first that cannot be read.
      for (const path of way) if (await latest.current.expand(path)) return
      latest.current.choose(answer.path)
    }
    open().catch((error) => console.error('[SSH] The folder to begin with could not be opened:', error))
  }, [isReady, root, start])
}

/** What has been uploaded appears in its folder. */
function useUploaded({ tree, refreshDir }: Files, connectionId: string): void {
  const latest = useRef({ tree, refreshDir })
  latest.current = { tree, refreshDir }
  useEffect(
    () =>
      useSshStore.subscribe(({ uploadTasks }, before) => {
        // The store reports every change, and most have nothing to do with uploads.
        if (uploadTasks === before.uploadTasks) return
        for (const { taskId, stage, remoteDir, ...task } of Object.values(uploadTasks)) {
          // True only at the step to done, so a finished task that stays in the store causes no
          // refresh when another one moves on.
          const isNew = stage === 'done' && before.uploadTasks[taskId]?.stage !== 'done'
          // A folder that is not in the tree is left alone.
          if (isNew && task.connectionId === connectionId && latest.current.tree.has(remoteDir))
            void latest.current.refreshDir(remoteDir)
        }
      }),
    [connectionId],
  )
}

/**
 * Waits for the answer about a changed host key and loads the root again if the key is trusted;
 * otherwise the failure stays on show.
 */
function useTrustedKey({ failed, loadRoot }: Files, connectionId: string): void {
  useEffect(() => {
    if (failed?.code !== 'HOST_KEY_CHANGED') return
    const goOn = async () => {
      if (await isKeyTrusted(connectionId)) await loadRoot()
    }
    void goOn()
  }, [failed, loadRoot, connectionId])
}

/**
 * Loads the files again when the connection was edited: it may lead elsewhere now, or have the password that was missing.
 */
function useChangedConnection({ loadRoot }: Files, connectionId: string): void {
  // A string is compared by its content, so a new object with the same values causes no reload.
  // The time of the last connection is blanked, as a change there is no edit.
  const state = useSshStore(({ connections }) => {
    const connection = connections.find(({ id }) => id === connectionId)
    return connection && JSON.stringify({ ...connection, lastConnectedAt: null })
  })
  const known = useRef(state)
  useEffect(() => {
    // Quiet on the first run, where both are equal, and while the connection is absent from the
    // store.
    if (known.current && state && known.current !== state) void loadRoot()
    // Keeps the last known state if the connection disappears.
    known.current = state ?? known.current
  }, [state, loadRoot])
}

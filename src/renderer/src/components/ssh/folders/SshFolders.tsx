/*
 * Shows the SSH connections of the store as rows from which a folder on another machine can be
 * chosen, and a button for adding a server once the list is loaded and empty. A row keeps the path
 * as the user typed it; its button or the submit key hands that to the hook at the end, which asks
 * the server through `chooseFolder`. Only a folder that was found or made there reaches
 * `onChoose`, as a whole path with the connection's id. A failure stays as text below its own row.
 */
import { Folder, Monitor, Pencil, Plus, Server, Settings2 } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SshConnection } from '#shared/services/ssh.ts'
import { addressOf } from '#shared/ssh-address.ts'
import { asFailed } from '../../../base/ipc/or-failed.ts'
import { loadServers, useSshStore } from '../../../stores/ssh-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { folderFailure } from '../../dialogs/folder-failure.ts'
import {
  type FolderSourceProps,
  findLastFolder,
  type WorkingFolder,
} from '../../folder-dialog/working-folder.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { Input } from '../../ui/Input.tsx'
import { ListRow } from '../../ui/ListRow.tsx'
import { isSubmitKey } from '../../ui/typing-keys.ts'
import { ConnectionForm } from '../connections/ConnectionForm.tsx'
import { chooseFolder, USUAL_FOLDER } from './choose-folder.ts'
import './ssh-folders.css'
import { withValue } from '../../../locales/combine.ts'

/** The folders of other machines, below those of this one. */
export function SshFolders({ chosen, onChoose }: FolderSourceProps) {
  const { t } = useTranslation(['chat', 'ssh'])
  const connections = useSshStore((state) => state.connections)
  const isLoaded = useSshStore((state) => state._loaded)
  const { openSshPage } = useUIStore.getState()
  // Undefined while nothing is being added; the object around `null` tells a new server apart from
  // that.
  const [added, setAdded] = useState<{ item: null }>()
  // `void` drops the result, since React would take whatever an effect returns for its cleanup.
  useEffect(() => void loadServers(), [])
  return (
    <section className="ssh-folders">
      <header>
        <h3>
          <Monitor aria-hidden />
          {t('input.sshConnections')}
        </h3>
        {connections.length > 0 && (
          <IconButton size="sm" label={t('ssh:title')} icon={<Settings2 />} onClick={openSshPage} />
        )}
      </header>
      {connections.map((connection) => (
        <Machine key={connection.id} connection={connection} chosen={chosen} onChoose={onChoose} />
      ))}
      {!connections.length && (
        <p>
          {isLoaded && (
            <>
              {t('input.noSshConnections')}
              <Button size="sm" icon={<Plus aria-hidden />} onClick={() => setAdded({ item: null })}>
                {t('ssh:list.addServer')}
              </Button>
            </>
          )}
        </p>
      )}
      <ConnectionForm editing={added} group={null} onClose={() => setAdded(undefined)} />
    </section>
  )
}

interface MachineProps extends FolderSourceProps {
  connection: SshConnection
}

function Machine({ connection, chosen, onChoose }: MachineProps) {
  const { t } = useTranslation('chat')
  const { id, name, defaultDirectory } = connection
  // False for every row while nothing is chosen, or while the chosen folder has another
  // connection's id or none.
  const isChosen = chosen?.sshConnectionId === id
  // Worked out once, when the row appears, so a later change of `chosen` does not overwrite what
  // the user typed. An empty string falls through like a missing value: with no folder chosen or
  // remembered here and a `defaultDirectory` of '', the row begins with "~/workspace".
  const [path, setPath] = useState(
    () => (isChosen && chosen.path) || findLastFolder(id) || defaultDirectory || USUAL_FOLDER,
  )
  // Switches only between button and field. The text lives in `path`, so closing the field keeps
  // it, and selecting works in both views.
  const [isEditing, setEditing] = useState(false)
  const { isBusy, problem, choose } = useChoice(id, onChoose)
  // A field of nothing but blanks counts as the usual folder, which `chooseFolder` creates without
  // asking if it is missing.
  const select = () => void choose(path.trim() || USUAL_FOLDER)
  return (
    <>
      <ListRow
        icon={<Server aria-hidden />}
        title={name}
        description={addressOf(connection)}
        isCurrent={isChosen}
        actions={
          <>
            {isEditing ? (
              <Input
                autoFocus
                aria-label={withValue(t('input.sshDirectory'), name)}
                placeholder={t('input.sshDirectoryPlaceholder')}
                spellCheck={false}
                value={path}
                onChange={({ target }) => setPath(target.value)}
                onKeyDown={(event) => {
                  if (!isSubmitKey(event)) return
                  event.preventDefault()
                  select()
                }}
              />
            ) : (
              <Button
                variant="ghost"
                size="sm"
                className="where"
                title={path}
                icon={<Folder aria-hidden />}
                onClick={() => setEditing(true)}
              >
                <span className="path block">
                  <bdi>{path}</bdi>
                </span>
              </Button>
            )}
            <IconButton
              size="sm"
              label={t('input.sshDirectory')}
              icon={<Pencil />}
              aria-pressed={isEditing}
              className={isEditing ? undefined : 'under-pointer'}
              onClick={() => setEditing(!isEditing)}
            />
            <Button
              size="sm"
              busy={isBusy}
              aria-label={withValue(t('input.sshSelect'), name)}
              onClick={select}
            >
              {t('input.sshSelect')}
            </Button>
          </>
        }
      />
      {problem && (
        <p role="alert" className="problem">
          {problem}
        </p>
      )}
    </>
  )
}

/**
 * Each row calls this for itself, so a slow or failing server marks its own row and leaves the
 * others usable.
 */
function useChoice(sshConnectionId: string, onChoose: (folder: WorkingFolder) => void) {
  const [isBusy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string>()
  // A ref and not state: a new controller needs no render, and the cleanup must find the current
  // one when the row goes away.
  const leave = useRef<AbortController>(undefined)
  // A server may answer late, and another conversation may be on screen by then.
  useEffect(() => () => leave.current?.abort(), [])
  const choose = async (typed: string) => {
    setBusy(true)
    // Takes the last failure away at once, so that it does not stand beside a new attempt.
    setProblem(undefined)
    leave.current = new AbortController()
    // A rejected call becomes an answer as well. Otherwise the next line would be skipped and the
    // button would stay busy.
    const answer = await chooseFolder(sshConnectionId, typed, leave.current.signal).catch(asFailed)
    setBusy(false)
    // There are three outcomes: an error is shown, a path is passed on, and an undefined path
    // means that the user declined to create the folder, so nothing happens. With a home of
    // /home/me, "~/workspace" is passed on as "/home/me/workspace".
    if (answer.error !== undefined) setProblem(folderFailure(answer))
    else if (answer.path) onChoose({ path: answer.path, sshConnectionId })
  }
  return { isBusy, problem, choose }
}

/*
 * Lets the user choose a folder, a file to open or a file to save, and answers with its path, or
 * with null on cancelling. Moves to another folder go through `go`, which gives `show` a function
 * that reads it; the folder that arrives, with its selected name, feeds the rows, the path bar and
 * the buttons. The form's submit ends in `choose`, and when saving, `save` checks the name before
 * `answer` passes the path on.
 */
import { ArrowUp, Eye } from 'lucide-react'
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { FileDialogRequest } from '#shared/services/dialogs.ts'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { confirm } from '../ui/confirm.ts'
import { Dialog } from '../ui/Dialog.tsx'
import { FileDialogChoice } from './FileDialogChoice.tsx'
import type { FileListHandle } from './FileList.tsx'
import { FolderView } from './FolderView.tsx'
import { completeName, isSameName, selectEntries } from './folder-entries.ts'
import { joinPath, nameOf, nameProblem, parentOf, proposeName, resolvePath } from './local-paths.ts'
import { NewFolderButton } from './NewFolderButton.tsx'
import { PathBar } from './PathBar.tsx'
import { PlaceList } from './PlaceList.tsx'
import { type OpenFolder, readFolder, useFolder } from './use-folder.ts'

export interface FileDialogProps {
  request: FileDialogRequest
  open: boolean
  /** Gets null when the user cancels. */
  onAnswer(path: string | null): void
}

/** The folder in which the user last chose something. The next dialog opens there, unless it is to open elsewhere. */
let lastFolder: string | undefined

export function FileDialog({ request, open, onAnswer }: FileDialogProps) {
  const { kind, filters = [] } = request
  const { t } = useTranslation(['dialogs', 'common'])
  const { folder, isReading, show, select } = useFolder()
  // Null means that no path is being typed; an empty string is already a draft.
  const [draft, setDraft] = useState<string | null>(null)
  // Worked out at the first render only, so another request needs a new key on this component, or
  // the old name would stay.
  const [name, setName] = useState(() => proposeName(nameOf(request.defaultPath ?? '')))
  const [problem, setProblem] = useState<string>()
  const [showsHidden, setShowsHidden] = useState(false)
  const [filterIndex, setFilterIndex] = useState(0)
  const list = useRef<FileListHandle>(null)
  const filter = filters[filterIndex]

  useEffect(() => {
    // `show` has to stay the same function between renders, or the start folder would be read
    // again over the one the user has opened.
    void show(() => readStart(request))
  }, [request, show])

  const entries = useMemo(
    () => selectEntries(folder?.entries ?? [], { foldersOnly: kind === 'folder', showsHidden, filter }),
    [folder?.entries, kind, showsHidden, filter],
  )
  // A selected name that the filter or the hidden-files switch leaves out gives undefined here.
  // The button then can't open anything, and choosing a folder falls back to the one on screen.
  const selected = entries.find((entry) => entry.name === folder?.selected)

  // The draft and the problem belong to the folder being left, so both are cleared before the next
  // one is read.
  const go = (find: () => Promise<OpenFolder>) => {
    setDraft(null)
    setProblem(undefined)
    list.current?.focus()
    void show(find)
  }
  const goTo = (path: string) => go(() => readFolder(path))
  const goUp = () => {
    const parent = folder && parentOf(folder.path)
    // The folder just left is selected in its parent: going up from `/a/b` shows `/a` with `b`
    // selected. Without a parent nothing happens.
    if (parent) go(async () => ({ ...(await readFolder(parent)), selected: nameOf(folder.path) }))
  }
  /** A typed path may name a folder or a file; when saving, also a file that is not there yet. */
  const followDraft = (typed: string) =>
    go(async () => {
      const home = await ipcClient.invoke('AppInfo.getHomeDir')
      const path = resolvePath(typed, folder?.path ?? home, home)
      const there = await readFolder(path)
      const parent = parentOf(path)
      // The path is tried as a folder first. Only if that fails, and there is a parent, can it be
      // a file.
      if (!there.error || !parent) return there
      const around = await readFolder(parent)
      const isFile = around.entries.some((entry) => entry.name === nameOf(path))
      // A name missing from the parent is accepted only when saving: `/a/new.txt` then shows `/a`
      // and fills in `new.txt`, without saving yet. Otherwise the first result is shown, with its
      // error.
      if (around.error || !(isFile || kind === 'save')) return there
      setName(nameOf(path))
      return { ...around, selected: nameOf(path) }
    })

  const answer = (path: string) => {
    // This is the folder on screen, even if a folder selected in it is the answer.
    lastFolder = folder?.path
    onAnswer(path)
  }
  const pick = (entry: DirEntry) => {
    select(entry.name)
    // Selecting a folder leaves the typed name alone, so a file can still be saved under it
    // elsewhere.
    if (entry.type === 'file') setName(entry.name)
  }
  const openEntry = (entry: DirEntry) => {
    if (entry.type === 'directory') goTo(entry.path)
    else if (kind === 'save') void save(entry.name)
    else answer(entry.path)
  }
  const choose = () => {
    if (!folder) return
    if (kind === 'save') void save(name.trim())
    else if (kind === 'folder') answer(selected?.path ?? folder.path)
    else if (selected) openEntry(selected)
  }

  const save = async (wanted: string) => {
    if (!folder || !wanted) return
    // The name is completed before the checks, so that they judge the name that will be answered.
    const fileName = completeName(wanted, filter)
    const badName = nameProblem(folder.path, fileName)
    if (badName) return setProblem(t(`file.${badName}`))
    // The folder is read again, since a file that has appeared meanwhile must not be replaced unasked.
    const { entries: present, error } = await readFolder(folder.path)
    if (error) return setProblem(error)
    const taken = present.find((entry) => isSameName(entry.name, fileName))
    // A folder can't be replaced by a file, so it is opened and the user can save inside it.
    if (taken?.type === 'directory') return goTo(taken.path)
    const mayWrite =
      !taken ||
      (await confirm({
        title: t('file.replace', { name: taken.name }),
        description: t('file.replaceDescription'),
        variant: 'destructive',
        confirmLabel: t('file.replaceAction'),
      }))
    // After a refusal nothing is answered, and the dialog stays open with the name as it was.
    if (mayWrite) answer(joinPath(folder.path, fileName))
  }

  // Returns the text of what went wrong, or undefined if there is nothing to report.
  const createFolder = async (newName: string): Promise<string | undefined> => {
    if (!folder) return undefined
    const badName = nameProblem(folder.path, newName)
    if (badName) return t(`file.${badName}`)
    const { entries: present } = await readFolder(folder.path)
    if (present.some((entry) => isSameName(entry.name, newName))) return t('file.taken', { name: newName })
    const made = await ipcClient.invoke('FsService.makeDir', { path: joinPath(folder.path, newName) })
    if (made.error) return made.error
    // Uses `show` directly, not `go`, so a path being typed and the focus are left alone. Awaiting
    // it means the reading is done before the caller hears of success.
    await show(async () => ({ ...(await readFolder(folder.path)), selected: newName }))
    return undefined
  }

  const keyDown = (event: KeyboardEvent) => {
    // `/` and `~` begin a path only when the list has the focus; in a text field they are ordinary
    // characters.
    const isInList = event.target instanceof Element && event.target.role === 'listbox'
    const isCommand = event.ctrlKey || event.metaKey
    if (isCommand && event.key === 'l') setDraft(folder?.path ?? '')
    else if (isCommand && event.key === 'h') setShowsHidden(!showsHidden)
    else if (event.altKey && event.key === 'ArrowUp') goUp()
    else if (isInList && (event.key === '/' || event.key === '~')) setDraft(event.key)
    else return
    // Other keys have returned by now. These are stopped on their way down, before a field inside
    // or the browser acts on them.
    event.preventDefault()
    event.stopPropagation()
  }

  const titles = { folder: t('file.chooseFolder'), open: t('file.openFile'), save: t('file.saveFile') }
  const actions = { folder: t('file.choose'), open: t('common:action.open'), save: t('common:action.save') }
  // For `open` a selected folder is enough, since the button then enters it. A blank name can't be
  // saved.
  const canChoose = { folder: !folder?.error, open: Boolean(selected), save: Boolean(name.trim()) }

  return (
    // The dialog stands elsewhere in the document, but React sends its keys through here.
    <div onKeyDownCapture={keyDown}>
      <Dialog
        open={open}
        onOpenChange={(isOpen) => isOpen || onAnswer(null)}
        title={titles[kind]}
        size="lg"
        onSubmit={choose}
        className="flex flex-none overflow-hidden p-0"
        footer={
          <>
            <FileDialogChoice
              kind={kind}
              path={selected?.path ?? folder?.path}
              name={name}
              onNameChange={(next) => {
                setName(next)
                // The problem was about the former name.
                setProblem(undefined)
              }}
              filters={filters}
              filterIndex={filterIndex}
              onFilterIndexChange={setFilterIndex}
            />
            <Button onClick={() => onAnswer(null)}>{t('common:action.cancel')}</Button>
            <Button variant="primary" type="submit" disabled={!folder || !canChoose[kind]}>
              {actions[kind]}
            </Button>
          </>
        }
      >
        <div className="ui-file-dialog">
          <div data-part="bar">
            <IconButton
              label={t('file.up')}
              shortcut="Alt+↑"
              icon={<ArrowUp />}
              disabled={!folder || !parentOf(folder.path)}
              onClick={goUp}
            />
            <PathBar
              path={folder?.path ?? ''}
              draft={draft}
              onDraftChange={setDraft}
              onGo={goTo}
              onSubmitDraft={followDraft}
            />
            <NewFolderButton
              disabled={!folder || Boolean(folder.error)}
              onCreate={createFolder}
              onCreated={() => list.current?.focus()}
            />
            <IconButton
              label={t('file.hiddenFiles')}
              shortcut="Ctrl+H"
              icon={<Eye />}
              aria-pressed={showsHidden}
              onClick={() => setShowsHidden(!showsHidden)}
            />
          </div>
          <PlaceList current={folder?.path} onGo={goTo} />
          <FolderView
            ref={list}
            kind={kind}
            folder={folder}
            isReading={isReading}
            entries={entries}
            onSelect={pick}
            onOpen={openEntry}
            onUp={goUp}
            onRetry={goTo}
          />
          {problem && <p role="alert">{problem}</p>}
        </div>
      </Dialog>
    </div>
  )
}

/**
 * Opens the folder that was asked for. If it can't be read, the last dialog's folder opens, or else the user's home folder.
 */
async function readStart({ kind, defaultPath }: FileDialogRequest): Promise<OpenFolder> {
  const home = await ipcClient.invoke('AppInfo.getHomeDir')
  // When saving, `defaultPath` names a file, so its parent is the folder to open: `/a/x.txt` gives
  // `/a`.
  const asked = kind === 'save' ? defaultPath && parentOf(defaultPath) : defaultPath
  for (const path of [asked, lastFolder]) {
    const folder = path && (await readFolder(path))
    if (folder && !folder.error) return folder
  }
  // Returned even if it can't be read, so that the dialog has a folder and an error to show.
  return readFolder(home)
}

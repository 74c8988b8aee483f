/**
 * The files that are shown beside a conversation, and those with unsaved edits: these stay after their panel has
 * gone, whoever has closed it or opened another file in it.
 */
import { create } from 'zustand'
import { createTurns } from '#shared/in-turn.ts'
import { sessionFiles } from '../../base/ipc/session-files.ts'
import { type FileName, keyOf } from './file-name.ts'
import { type FileEvent, type FileState, nextFileState, UNREAD } from './file-state.ts'

export interface OpenFile extends FileName, FileState {
  /** The viewer reads the file's bytes itself, and `text` is never loaded. */
  readsBytes: boolean
  /** Where the SSH connection led when the file was opened: what is typed in the file belongs on that server. */
  serverAddress?: string | undefined
  /** How many views show it. */
  views: number
  /** Closes the file's view. Set while the user is asked what becomes of their edits. */
  leave?: (() => void) | undefined
}

export const useOpenFiles = create<Record<string, OpenFile>>()(() => ({}))

export const findFile = (name: FileName): OpenFile | undefined => useOpenFiles.getState()[keyOf(name)]

/** Reads and writes go to the server on which the file was opened, and fail once its connection leads to another one. */
export const filesOf = (name: FileName) =>
  sessionFiles({ ...name, serverAddress: findFile(name)?.serverAddress })

export function happen(name: FileName, event: FileEvent): void {
  const file = findFile(name)
  if (file) useOpenFiles.setState({ [keyOf(name)]: { ...file, ...nextFileState(file, event) } })
}

export function placeFile(name: FileName, serverAddress: string | undefined): void {
  const file = findFile(name)
  if (file) useOpenFiles.setState({ [keyOf(name)]: { ...file, serverAddress } })
}

export function countView(name: FileName, readsBytes: boolean, change: 1 | -1): number {
  const file = findFile(name) ?? { ...name, ...UNREAD, readsBytes, views: 0 }
  const views = file.views + change
  useOpenFiles.setState({ [keyOf(name)]: { ...file, views } })
  dropUnused(name)
  return views
}

/** Has the user asked about their edits, if there are any, before `leave` closes the file's view. */
export function leaveFile(name: FileName, leave: () => void): void {
  const file = findFile(name)
  if (file?.isModified) useOpenFiles.setState({ [keyOf(name)]: { ...file, leave } })
  else leave()
}

export function stayInFile(name: FileName): void {
  const file = findFile(name)
  if (file) useOpenFiles.setState({ [keyOf(name)]: { ...file, leave: undefined } })
}

/** Called when the page ends, for editors outside of this folder: their last moment to hand unsaved text to `keepEdits`. */
export const beforePageEnds: (() => void)[] = []

export function keepEdits(name: FileName, edits: Pick<FileState, 'text' | 'saved'>): void {
  const file = findFile(name) ?? { ...name, ...UNREAD, readsBytes: false, views: 0 }
  if (!file.isModified) useOpenFiles.setState({ [keyOf(name)]: { ...file, ...edits, isModified: true } })
}

/**
 * Moves the unsaved edits of a renamed file to its new path. `views` begins at 0 there, since each view counts itself again.
 */
export function moveEdits(from: OpenFile, to: FileName): void {
  if (!from.isModified || findFile(to)?.isModified) return
  useOpenFiles.setState({
    [keyOf(to)]: { ...from, ...to, error: undefined, views: 0 },
    [keyOf(from)]: { ...from, isModified: false },
  })
  dropUnused(from)
}

/** Lets go of a file that nobody looks at and that holds nothing of the user's. */
export function dropUnused(name: FileName): void {
  const file = findFile(name)
  if (!file || file.views || file.isModified) return
  const { [keyOf(name)]: _, ...others } = useOpenFiles.getState()
  useOpenFiles.setState(others, true)
}

const takeTurn = createTurns()

/** Reads and writes of one file wait for each other, so that no older text arrives after a newer one. */
export const inTurn = <Result>(name: FileName, work: () => Promise<Result>): Promise<Result> =>
  takeTurn(keyOf(name), work)

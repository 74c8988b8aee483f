import { isOfBots } from '../../lib/bots/bot-folders.ts'
import { useChatStore } from '../../stores/chat-store.ts'

/** Where agents work: a folder of this machine, or one that is reached over a connection. */
export interface WorkingFolder {
  path: string
  sshConnectionId?: string | undefined
}

/** What a section of the folder dialog gets; `features/folder-sources.ts` lists them. */
export interface FolderSourceProps {
  chosen: WorkingFolder | undefined
  /** Also closes the dialog. */
  onChoose(folder: WorkingFolder): void
}

export function setSessionFolder(sessionId: string, { path, sshConnectionId }: WorkingFolder): void {
  const { setWorkingFolder, setSshConnectionId } = useChatStore.getState()
  setWorkingFolder(sessionId, path)
  setSshConnectionId(sessionId, sshConnectionId ?? null)
}

/** Sets the folder of the conversation on screen, or of the one that is yet to begin. */
export function chooseFolder(folder: WorkingFolder): void {
  const { activeSessionId, chooseForNextSession } = useChatStore.getState()
  if (activeSessionId) setSessionFolder(activeSessionId, folder)
  else chooseForNextSession({ workingFolder: folder.path, sshConnectionId: folder.sshConnectionId })
}

export const isSamePath = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

const RECENT_FOLDERS = 5

/** The folders of this machine that were worked in last, the latest first. */
export function findRecentFolders(): string[] {
  const paths: string[] = []
  for (const path of listFolders(undefined)) {
    if (!paths.some((known) => isSamePath(known, path))) paths.push(path)
  }
  return paths.slice(0, RECENT_FOLDERS)
}

/** Where agents have worked last on a server. */
export const findLastFolder = (sshConnectionId: string): string | undefined => listFolders(sshConnectionId)[0]

/** The folders that the user has chosen for conversations, with repetitions, the latest first. */
function listFolders(connectionId: string | undefined): string[] {
  const byLastChange = useChatStore.getState().sessions.toSorted((a, b) => b.updatedAt - a.updatedAt)
  return byLastChange.flatMap(({ workingFolder, sshConnectionId }) =>
    workingFolder && !isOfBots(workingFolder) && (sshConnectionId || undefined) === connectionId
      ? workingFolder
      : [],
  )
}

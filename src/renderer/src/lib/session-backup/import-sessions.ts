/** Conversations come back from a backup, or from the exported record of a single one. */
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { isUsableId } from '../../base/usable-id.ts'
import { texts } from '../../locales/texts.ts'
import type { Session } from '../../stores/chat/session.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { type Candidate, isCandidate, toSession } from './imported-session.ts'
import { readRecords } from './read-records.ts'

/** Whether agents may work in folders that no conversation here has used yet. */
export type AllowFolders = (folders: string[]) => Promise<boolean>

/** Within a click or a key press: the browser opens its file dialog for nothing else. */
export function chooseFileToImport(allowFolders: AllowFolders, tellCount: (count: number) => void): void {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = '.json'
  input.hidden = true
  input.addEventListener('cancel', () => input.remove())
  input.addEventListener('change', () => {
    const file = input.files?.[0]
    input.remove()
    if (file) void importSessions(file, allowFolders, tellCount)
  })
  // Outside the page nothing would hold it while the user looks for the file.
  document.body.append(input)
  input.click()
}

/** A file that cannot be read changes nothing, and the user is told why. What is here already stays as it is. */
async function importSessions(
  file: File,
  allowFolders: AllowFolders,
  tellCount: (count: number) => void,
): Promise<void> {
  try {
    tellCount(await addSessions(await readRecords(file), allowFolders))
  } catch (error) {
    // The browser's own words for it are English in every language.
    const isNoJson = error instanceof SyntaxError
    const reason = isNoJson ? texts.t('sidebar_toast.failedParse', { ns: 'layout' }) : errorMessage(error)
    toast.error(texts.t('layout.importFailed', { ns: 'layout', error: reason }))
  }
}

async function addSessions(content: unknown, allowFolders: AllowFolders): Promise<number> {
  const candidates = (Array.isArray(content) ? content : [content]).filter(isCandidate).map(withUsableId)
  if (!candidates.length) return 0
  const messageIds = candidates.flatMap(({ messages }) =>
    messages.map((message) => Object(message).id).filter((id) => typeof id === 'string'),
  )
  const [stored, taken] = await Promise.all([
    // The list on screen may lack some: those of bots after "Delete all", or all when it could not be read.
    ipcClient.invoke('DbService.listSessions'),
    ipcClient.invoke('DbService.findMessageIds', messageIds),
  ])
  const { sessions, restoreSession } = useChatStore.getState()
  const known = new Set([...stored, ...sessions].map(({ id }) => id))
  const takenIds = new Set(taken)
  const now = Date.now()
  // All of them are made before the first is stored.
  const added = candidates.flatMap((candidate) => {
    if (known.has(candidate.id)) return []
    known.add(candidate.id)
    return toSession(candidate, takenIds, now)
  })
  const here = new Set([
    ...stored.map((row) => row.working_folder),
    ...sessions.map(({ workingFolder }) => workingFolder),
  ])
  const isNew = ({ workingFolder }: Session) => workingFolder !== undefined && !here.has(workingFolder)
  const folders = [...new Set(added.filter(isNew).map(({ workingFolder = '' }) => workingFolder))]
  const keepsFolders = !folders.length || (await allowFolders(folders))
  for (const session of added)
    restoreSession(keepsFolders || !isNew(session) ? session : withoutFolder(session))
  return added.length
}

/** Always the same one, by which a second import finds that it is here already. */
const withUsableId = (candidate: Candidate): Candidate =>
  isUsableId(candidate.id) ? candidate : { ...candidate, id: `imported ${candidate.id}` }

function withoutFolder({ workingFolder: _folder, sshConnectionId: _machine, ...session }: Session): Session {
  return session
}

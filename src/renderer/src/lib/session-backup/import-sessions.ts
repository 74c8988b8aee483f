/** Conversations come back from a backup, or from the exported record of a single one. */
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { createTurns } from '#shared/in-turn.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { isUsableId } from '../../base/usable-id.ts'
import { texts } from '../../locales/texts.ts'
import type { Session } from '../../stores/chat/session.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { tellWhileWorking } from '../tell-while-working.ts'
import { type Candidate, isCandidate, toSession } from './imported-session.ts'
import { readRecords } from './read-records.ts'

/** Whether agents may work in folders that no conversation here has used yet. */
export type AllowFolders = (folders: string[]) => Promise<boolean>

/** To be called within a click or a key press: the browser opens its file dialog for nothing else. */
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
  // The input is put into the page, since nothing else would hold it while the user looks for the file.
  document.body.append(input)
  input.click()
}

/** Imports follow each other, so that a file that is chosen twice brings nothing twice. */
const inTurn = createTurns()

/**
 * A file that cannot be read changes nothing, and the user is told why. What is here already stays as it is, so who tries
 * again after a failure gets what is missing.
 */
async function importSessions(
  file: File,
  allowFolders: AllowFolders,
  tellCount: (count: number) => void,
): Promise<void> {
  try {
    tellCount(await inTurn('import', () => addSessions(file, allowFolders)))
  } catch (error) {
    // When a file is no JSON, the browser's own message is English in every language.
    const isNoJson = error instanceof SyntaxError
    const reason = isNoJson ? texts.t('sidebar_toast.failedParse', { ns: 'layout' }) : errorMessage(error)
    toast.error(texts.t('layout.importFailed', { ns: 'layout', error: reason }))
  }
}

async function addSessions(file: Blob, allowFolders: AllowFolders): Promise<number> {
  const { sessions, loadFromDb, setActiveSession } = useChatStore.getState()
  // The list on screen may lack conversations: older ones right after the start, or all when it could not be read.
  const stored = await ipcClient.invoke('DbService.listSessions')
  const known = [...stored, ...sessions].map(({ id }) => id)
  const here = new Set([
    ...stored.map((row) => row.working_folder),
    ...sessions.map(({ workingFolder }) => workingFolder),
  ])
  const folders = new Set<string>()
  // All of the file is read before anything is stored.
  await tellImport(async () => {
    for await (const candidates of readNew(file, known)) {
      for (const { workingFolder } of candidates)
        if (typeof workingFolder === 'string' && !here.has(workingFolder)) folders.add(workingFolder)
    }
  })
  const refused = !folders.size || (await allowFolders([...folders])) ? new Set<string>() : folders
  const added: string[] = []
  await tellImport(async () => {
    try {
      for await (const candidates of readNew(file, known)) {
        await storeSessions(candidates, refused)
        for (const { id } of candidates) added.push(id)
      }
    } finally {
      await loadFromDb()
    }
  })
  if (added.length) setActiveSession(added.at(-1) ?? null)
  return added.length
}

const tellImport = (work: () => Promise<void>) =>
  tellWhileWorking(texts.t('layout.importingSessions', { ns: 'layout' }), work)

async function storeSessions(candidates: Candidate[], refusedFolders: Set<string>): Promise<void> {
  const ids = candidates.flatMap(({ messages }) => messages.map((message) => Object(message).id))
  const messageIds = ids.filter((id) => typeof id === 'string')
  const takenIds = new Set(await ipcClient.invoke('DbService.findMessageIds', messageIds))
  const now = Date.now()
  const { importSession } = useChatStore.getState()
  await Promise.all(
    candidates.map((candidate) => {
      const session = toSession(candidate, takenIds, now)
      return importSession(refusedFolders.has(session.workingFolder ?? '') ? withoutFolder(session) : session)
    }),
  )
}

/** The conversations that are not here yet, a few at a time. Fails in the end when the file holds other things only. */
async function* readNew(file: Blob, known: string[]): AsyncGenerator<Candidate[]> {
  const ids = new Set(known)
  let [isEmpty, isBackup] = [true, false]
  for await (const records of readRecords(file)) {
    const candidates = records.filter(isCandidate).map(withUsableId)
    isEmpty &&= !records.length
    isBackup ||= candidates.length > 0
    yield candidates.filter(({ id }) => !ids.has(id) && ids.add(id))
  }
  if (!isEmpty && !isBackup) throw new Error(texts.t('layout.noBackup', { ns: 'layout' }))
}

/** The new id is always the same, so that a second import finds that the conversation is here already. */
const withUsableId = (candidate: Candidate): Candidate =>
  isUsableId(candidate.id) ? candidate : { ...candidate, id: `imported ${candidate.id}` }

function withoutFolder({ workingFolder: _folder, sshConnectionId: _machine, ...session }: Session): Session {
  return session
}

/**
 * Stores unsaved texts in the browser's database: after a reload, a crash or the end of the application, the next page finds
 * them there. Nobody shows them then, so the user is asked what becomes of them.
 */
import { answerOf, openPageDatabase } from '../../base/page-database.ts'
import { UNREAD } from './file-state.ts'
import type { FileText } from './file-text.ts'
import { beforePageEnds, type OpenFile, useOpenFiles } from './open-files.ts'

const STORE = 'texts'
const PAUSE_MS = 500
/** In letters. Longer texts take the page a moment to hand over, so they are only stored when it ends. */
const LONGEST_WHILE_TYPING = 1_000_000

interface Unsaved
  extends Pick<OpenFile, 'filePath' | 'sshConnectionId' | 'serverAddress' | 'saved' | 'encoding'> {
  text: string
}

/** Begins to store unsaved texts when the page starts. The returned function ends it. */
export function keepUnsaved(): () => void {
  let database: IDBDatabase | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false
  const stored = new Map<string, FileText>()

  const write = (longest: number) => {
    clearTimeout(timer)
    timer = undefined
    const changes = database ? findChanges(stored, longest) : []
    if (!database || !changes.length) return
    const transaction = database.transaction(STORE, 'readwrite')
    transaction.onabort = () => console.error('[Preview] Unsaved text was not kept:', transaction.error)
    for (const [key, unsaved] of changes) {
      if (unsaved) transaction.objectStore(STORE).put(unsaved, key)
      else transaction.objectStore(STORE).delete(key)
    }
    // Without `commit`, the browser gives up a transaction that a closing page has not finished.
    transaction.commit()
  }

  const begin = async () => {
    database = await openPageDatabase('zenthari-unsaved-files', [STORE])
    const store = database.transaction(STORE).objectStore(STORE)
    const [keys, found] = await Promise.all([
      answerOf(store.getAllKeys()),
      answerOf<Unsaved[]>(store.getAll()),
    ])
    if (isOver) return
    for (const [index, unsaved] of found.entries()) {
      const key = String(keys[index])
      stored.set(key, unsaved.text)
      // The file may be open already. It has just been read then and has no edits yet, so only its views are kept.
      const { views = 0 } = useOpenFiles.getState()[key] ?? {}
      const file = { ...UNREAD, ...unsaved, readsBytes: false, isModified: true, views }
      useOpenFiles.setState({ [key]: file })
    }
  }
  begin().catch((error) => console.error('[Preview] Unsaved text could not be read:', error))

  const stopFollowing = useOpenFiles.subscribe(() => {
    timer ??= setTimeout(write, PAUSE_MS, LONGEST_WHILE_TYPING)
  })
  const writeAll = () => {
    for (const handOver of beforePageEnds) handOver()
    write(Number.POSITIVE_INFINITY)
  }
  addEventListener('pagehide', writeAll)
  return () => {
    isOver = true
    stopFollowing()
    removeEventListener('pagehide', writeAll)
    clearTimeout(timer)
  }
}

/** Brings `stored`, the texts by file as they are in the database, up to date. */
function findChanges(
  stored: Map<string, FileText>,
  longest: number,
): [key: string, unsaved: Unsaved | undefined][] {
  const changes: [string, Unsaved | undefined][] = []
  const files = useOpenFiles.getState()
  for (const key of stored.keys()) {
    if (files[key]?.isModified) continue
    stored.delete(key)
    changes.push([key, undefined])
  }
  for (const [key, { text, isModified, readsBytes, ...file }] of Object.entries(files)) {
    if (!isModified || readsBytes || text.length > longest || stored.get(key) === text) continue
    const { filePath, sshConnectionId, serverAddress, saved, encoding } = file
    stored.set(key, text)
    changes.push([key, { filePath, sshConnectionId, serverAddress, text: String(text), saved, encoding }])
  }
  return changes
}

/**
 * Unsaved texts outlive the page as well: after a reload, a crash or the end of the application, the next page finds
 * them, and asks what becomes of them as it does of all that nobody shows any more.
 */
import { answerOf, openPageDatabase } from '../../base/page-database.ts'
import { UNREAD } from './file-state.ts'
import type { FileText } from './file-text.ts'
import { beforePageEnds, type OpenFile, useOpenFiles } from './open-files.ts'

const STORE = 'texts'
const PAUSE_MS = 500
/** Longer ones take the page a moment to hand over, and wait until it goes. */
const LONGEST_WHILE_TYPING = 1_000_000

interface Unsaved
  extends Pick<OpenFile, 'filePath' | 'sshConnectionId' | 'serverAddress' | 'saved' | 'encoding'> {
  text: string
}

/** A start step. */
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
    // Without it the browser would give up what a closing page has not finished.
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
      // A file that is open by now has been read anew, and nobody has typed in it yet.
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

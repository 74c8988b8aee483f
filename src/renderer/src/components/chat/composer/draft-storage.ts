/** Unsent messages on disk. They may hold pictures, for which the browser's local storage is too small. */
import { answerOf, openPageDatabase } from '../../../base/page-database.ts'
import type { Draft } from './draft.ts'

const DATABASE = 'zenthari-drafts'
/** Pictures have a store of their own, so that typing does not write them again. */
const STORES = ['texts', 'images'] as const
const PAUSE_MS = 300
/** The key in the local storage for drafts that were not yet in the database when the page closed. */
const FAREWELL = 'zenthari-unstored-drafts'
/** `images` is absent where the local storage had no room for them: those in the database then stay. */
type FarewellDraft = Omit<Draft, 'images'> & Partial<Pick<Draft, 'images'>>

let database: IDBDatabase | undefined
let timer: ReturnType<typeof setTimeout> | undefined
/** A write is due at the end of the current task. */
let isDue = false
/** Drafts that are not on disk yet. */
const waiting = new Map<string, Draft>()
const storedImages = new Map<string, Draft['images']>()

export async function readStoredDrafts(): Promise<Map<string, Draft>> {
  database ??= await openPageDatabase(DATABASE, STORES)
  takeFarewell(database)
  addEventListener('pagehide', sayFarewell)
  const transaction = database.transaction(STORES)
  const [texts, images] = await Promise.all(
    STORES.map(async (name) => {
      const store = transaction.objectStore(name)
      const [keys, values] = await Promise.all([answerOf(store.getAllKeys()), answerOf(store.getAll())])
      return new Map(keys.map((key, index) => [String(key), values[index]]))
    }),
  )
  const ids = new Set([...(texts?.keys() ?? []), ...(images?.keys() ?? [])])
  return new Map(
    [...ids].map((id) => {
      const draft: Draft = {
        text: '',
        longTexts: [],
        skill: null,
        ...texts?.get(id),
        images: images?.get(id) ?? [],
      }
      storedImages.set(id, draft.images)
      return [id, draft]
    }),
  )
}

/**
 * A draft is written soon after a change, also while the user goes on typing. An empty one is removed at once, since a sent
 * message must not come back.
 */
export function storeDraft(id: string, draft: Draft): void {
  waiting.set(id, draft)
  const isGone = !draft.text && !draft.longTexts.length && !draft.images.length
  if (!isGone) timer ??= setTimeout(writeWaiting, PAUSE_MS)
  else if (!isDue) {
    isDue = true
    // One write for all drafts that go together: a single click can delete a thousand conversations.
    queueMicrotask(() => {
      isDue = false
      writeWaiting()
    })
  }
}

function writeWaiting(): void {
  clearTimeout(timer)
  timer = undefined
  if (!database || !waiting.size) return
  const written = new Map(waiting)
  write(database, written, () => {
    for (const [id, draft] of written) {
      storedImages.set(id, draft.images)
      if (waiting.get(id) === draft) waiting.delete(id)
    }
  })
}

function write(
  database: IDBDatabase,
  drafts: Iterable<[string, FarewellDraft]>,
  onStored: () => void = () => undefined,
): void {
  const transaction = database.transaction(STORES, 'readwrite')
  transaction.oncomplete = () => {
    localStorage.removeItem(FAREWELL)
    onStored()
  }
  transaction.onabort = () => console.error('[Composer] An unsent message was not stored:', transaction.error)
  for (const [id, { text, longTexts, skill, images }] of drafts) {
    const texts = transaction.objectStore('texts')
    if (text || longTexts.length || skill) texts.put({ text, longTexts, skill }, id)
    else texts.delete(id)
    if (!images || images === storedImages.get(id)) continue
    if (images.length) transaction.objectStore('images').put(images, id)
    else transaction.objectStore('images').delete(id)
  }
  transaction.commit()
}

/** When the page closes, the browser may drop what the database has not finished. The local storage is written at once. */
function sayFarewell(): void {
  if (!waiting.size) return
  // The database comes first, since the local storage may be full.
  writeWaiting()
  const drafts: [string, FarewellDraft][] = [...waiting]
  try {
    localStorage.setItem(FAREWELL, JSON.stringify(drafts))
  } catch {
    // The local storage has room for a few megabytes, which pictures may exceed.
    const texts = drafts.map(([id, draft]) => [
      id,
      { ...draft, images: draft.images?.length ? undefined : [] },
    ])
    localStorage.setItem(FAREWELL, JSON.stringify(texts))
  }
}

function takeFarewell(database: IDBDatabase): void {
  const drafts: [string, FarewellDraft][] = JSON.parse(localStorage.getItem(FAREWELL) ?? '[]')
  if (drafts.length) write(database, drafts)
}

/** Unsent messages on disk. They may hold pictures, for which the browser's local storage is too small. */
import { answerOf, openPageDatabase } from '../../../base/page-database.ts'
import type { Draft } from './draft.ts'

const DATABASE = 'zenthari-drafts'
/** Apart, so that typing does not write the pictures again. */
const STORES = ['texts', 'images'] as const
const PAUSE_MS = 300
/** In the local storage. */
const FAREWELL = 'zenthari-unstored-drafts'
/** Without pictures where they found no room: those that are stored already then stay. */
type FarewellDraft = Omit<Draft, 'images'> & Partial<Pick<Draft, 'images'>>

let database: IDBDatabase | undefined
let timer: ReturnType<typeof setTimeout> | undefined
/** To be written as soon as the present work is done. */
let isDue = false
/** All that is not on disk yet. */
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

/** Typing is written when it pauses; what has been sent must not come back, and is removed at once. */
export function storeDraft(id: string, draft: Draft): void {
  waiting.set(id, draft)
  const isGone = !draft.text && !draft.longTexts.length && !draft.images.length
  if (!isGone) timer ??= setTimeout(writeWaiting, PAUSE_MS)
  else if (!isDue) {
    isDue = true
    // Once for all that go together: a thousand conversations are deleted with one click.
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

/** When the page goes, its browser may give up what the database has not finished. The local storage takes it at once. */
function sayFarewell(): void {
  if (!waiting.size) return
  // First: the local storage may be full.
  writeWaiting()
  const drafts: [string, FarewellDraft][] = [...waiting]
  try {
    localStorage.setItem(FAREWELL, JSON.stringify(drafts))
  } catch {
    // There is room for a few megabytes, which pictures may exceed.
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

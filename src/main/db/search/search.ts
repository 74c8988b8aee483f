/** Finds words in what was said in all conversations. */
import type { FoundWords } from '#shared/services/db.ts'
import { runWorker } from '../../run-worker.ts'
import { finishChanges } from '../changes.ts'
import { databaseFile, getDb, mendDamage } from '../database.ts'
import { joinEnds } from '../message-ends.ts'
import { findOne } from '../query.ts'
import type { SearchTask } from './search-worker.ts'
import { MISSING_TEXTS } from './session-texts.ts'

/** The first search has to gather the texts of all conversations, which takes minutes after many years. */
const LONGEST_SEARCH_MS = 3_600_000

/**
 * More missing texts than this would make a search slow, so they are gathered ahead. That happens after an update of the
 * application, or with a backup.
 */
const MANY_MISSING = 200

let last: Promise<unknown> = Promise.resolve()

export async function prepareSearch(): Promise<void> {
  const missing = findOne<{ count: number }>(`SELECT COUNT(*) AS count FROM (${MISSING_TEXTS})`)
  if (missing && missing.count > MANY_MISSING) await searchMessages('')
}

/**
 * Searches run one after the other: of two that gather the same text at once, the slower one could store what is out of
 * date.
 */
export function searchMessages(words: string, signal?: AbortSignal): Promise<FoundWords[]> {
  const search = last.then(() => {
    signal?.throwIfAborted()
    return searchSurvivingDamage(words)
  })
  last = search.catch(() => undefined)
  return search
}

async function searchSurvivingDamage(words: string): Promise<FoundWords[]> {
  const db = getDb()
  try {
    return await search(words)
  } catch (error) {
    // Another request may have met the same damage first, and have rescued the file already.
    if (getDb() === db && !mendDamage(error)) throw error
    return search(words)
  }
}

async function search(words: string): Promise<FoundWords[]> {
  joinEnds()
  finishChanges()
  const task: SearchTask = { file: databaseFile(), words }
  // The search goes on when nobody waits for it any more: the next one needs the texts that it gathers.
  const options = { signal: undefined, limit: LONGEST_SEARCH_MS }
  const [found] = await runWorker<FoundWords[]>(new URL('./search-worker.ts', import.meta.url), task, options)
  if (!found) throw new Error('The conversations are too large to be searched.')
  return found
}

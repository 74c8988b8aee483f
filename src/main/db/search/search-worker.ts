/**
 * Searches what was said in all conversations, on a thread and a connection of its own. It reads through all of their
 * texts: an index would save a third of a second, take ten times as long to keep up and twice the space, and find no
 * Chinese word of two signs.
 */
import { DatabaseSync } from 'node:sqlite'
import { parentPort, workerData } from 'node:worker_threads'
import type { FoundWords } from '#shared/services/db.ts'
import { findWords } from './find-words.ts'
import { gatherTexts } from './session-texts.ts'

export interface SearchTask {
  file: string
  /** When empty, the texts are only gathered for later searches. */
  words: string
}

const { file, words } = workerData as SearchTask
// The host writes to the same file, but never for long, so the search waits for it.
const db = new DatabaseSync(file, { timeout: 10_000 })
db.exec('PRAGMA synchronous = NORMAL')
try {
  gatherTexts(db)
} catch (error) {
  // The disk may be full. `findWords` then reads the missing texts itself.
  console.error('[DB] Texts for later searches are not stored:', error)
}
const found: FoundWords[] = words ? findWords(db, words) : []
db.close()
parentPort?.postMessage(found)

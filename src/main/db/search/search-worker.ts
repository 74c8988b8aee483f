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
  /** Without any, the texts are only gathered for later searches. */
  words: string
}

const { file, words } = workerData as SearchTask
// The host writes at the same time, and never for long.
const db = new DatabaseSync(file, { timeout: 10_000 })
db.exec('PRAGMA synchronous = NORMAL')
try {
  gatherTexts(db)
} catch (error) {
  // On a full disk, for one, the search itself reads what is missing.
  console.error('[DB] Texts for later searches are not stored:', error)
}
const found: FoundWords[] = words ? findWords(db, words) : []
db.close()
parentPort?.postMessage(found)

/**
 * What was deleted is overwritten in the file of the database. In the log beside it, it would stand until others have
 * written as much again.
 */
import { statSync } from 'node:fs'
import type { DatabaseSync } from 'node:sqlite'
import { databaseFile, getDb, LONGEST_WAIT_MS } from './database.ts'

const REST_MS = 1000

let rest: NodeJS.Timeout | undefined

/** Soon, since it waits for the disk. */
export function forgetDeleted(): void {
  clearTimeout(rest)
  rest = setTimeout(emptyLog, REST_MS, getDb()).unref()
}

function emptyLog(db: DatabaseSync): void {
  // Who closes it takes the log away.
  if (!db.isOpen) return
  // A search that reads it meanwhile would hold up the host.
  db.exec('PRAGMA busy_timeout = 0')
  try {
    if (db.isTransaction || db.prepare('PRAGMA wal_checkpoint(TRUNCATE)').get()?.busy) forgetDeleted()
  } catch (error) {
    console.error(`[DB] What was deleted still stands in ${databaseFile()}-wal:`, error)
  } finally {
    db.exec(`PRAGMA busy_timeout = ${LONGEST_WAIT_MS}`)
  }
}

/** To write it anew takes three seconds. Whoever starts the application again meanwhile waits for that. */
const LARGEST_REWRITTEN = 300 * 1024 * 1024

/**
 * Earlier versions left what was deleted in the file, so all of it is written anew, once. In a larger one it stays until
 * others need its room.
 */
export function forgetOldRemains(): void {
  const db = getDb()
  if (db.prepare('PRAGMA user_version').get()?.user_version) return
  if (statSync(databaseFile()).size > LARGEST_REWRITTEN) return
  try {
    db.exec('VACUUM; PRAGMA user_version = 1')
  } catch (error) {
    // The disk may have no room for a second copy. The next end tries it again.
    console.warn('[DB] What earlier versions have deleted still stands in the file:', error)
  }
}

/**
 * Changes that arrive together reach the disk together, and the host goes on meanwhile. Waiting for the disk is what takes
 * long, and a round of an agent run changes the database several times right before its next request.
 */
import { open as openFile } from 'node:fs/promises'
import type { DatabaseSync } from 'node:sqlite'
import { unlessMissing } from '../unless-missing.ts'
import { getDb, nameFailure, survivingDamage } from './database.ts'
import { inTransaction } from './transaction.ts'

interface Group {
  db: DatabaseSync
  stored: PromiseWithResolvers<void>
}

/** The group of changes that is not committed yet, so that further ones can join it. */
let open: Group | undefined

/** Settles when the change is on disk, and fails when it is not: then nothing of it is. */
export async function storeChange(write: () => void): Promise<void> {
  try {
    await survivingDamage(() => {
      const group = joinGroup()
      inTransaction(group.db, write)
      return group.stored.promise
    })
  } catch (error) {
    throw nameFailure(error)
  }
}

/**
 * For work that goes on even when its change cannot be stored, as on a full disk. Answers whether the change was stored; a
 * failure is logged.
 */
export async function tryToStore(write: () => void, failure: string): Promise<boolean> {
  try {
    await storeChange(write)
    return true
  } catch (error) {
    console.error(`${failure}:`, error)
    return false
  }
}

/** Commits what still waits for further changes to join. */
export function finishChanges(): void {
  if (open) commit(open)
}

function joinGroup(): Group {
  const db = getDb()
  // The open group takes no more changes when a full disk has undone its whole transaction, or a rescue has closed its
  // connection.
  if (open && (open.db !== db || !db.isTransaction)) commit(open)
  if (open) return open
  db.exec('BEGIN IMMEDIATE')
  const group = { db, stored: Promise.withResolvers<void>() }
  // Without this, a failure for which nobody waits would count as unhandled.
  group.stored.promise.catch(() => undefined)
  setImmediate(() => open === group && commit(group))
  open = group
  return group
}

function commit({ db, stored }: Group): void {
  open = undefined
  try {
    db.exec('COMMIT')
    stored.resolve(reachDisk(`${db.location()}-wal`))
  } catch (error) {
    if (db.isOpen && db.isTransaction) db.exec('ROLLBACK')
    stored.reject(error)
  }
}

/** Committed changes stand in this log. It is gone once the database is closed, which has all of them by then. */
async function reachDisk(log: string): Promise<void> {
  const file = await openFile(log, 'r+').catch(unlessMissing)
  try {
    await file?.datasync()
  } finally {
    await file?.close()
  }
}

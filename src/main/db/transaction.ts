import type { DatabaseSync } from 'node:sqlite'

/** All of the work or none of it. */
export function inTransaction(db: DatabaseSync, work: () => void): void {
  db.exec('BEGIN IMMEDIATE')
  try {
    work()
    db.exec('COMMIT')
  } catch (error) {
    // A full disk, for one, has already rolled it back.
    if (db.isTransaction) db.exec('ROLLBACK')
    throw error
  }
}

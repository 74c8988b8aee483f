import type { DatabaseSync } from 'node:sqlite'

/** All of the work or none of it, also as a part of a larger transaction. */
export function inTransaction(db: DatabaseSync, work: () => void): void {
  const isPart = db.isTransaction
  db.exec(isPart ? 'SAVEPOINT part' : 'BEGIN IMMEDIATE')
  try {
    work()
    db.exec(isPart ? 'RELEASE part' : 'COMMIT')
  } catch (error) {
    // SQLite has already rolled back some failures, such as a full disk.
    if (db.isTransaction) db.exec(isPart ? 'ROLLBACK TO part; RELEASE part' : 'ROLLBACK')
    throw error
  }
}

/** The one connection to `data.db`; every statement runs synchronously on the host's event loop. */
import { accessSync, constants, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync, type StatementSync } from 'node:sqlite'
import { getDataDir } from '../data-directory.ts'
import { StartError } from '../start-error.ts'
import { updateSchema } from './schema.ts'
import { inTransaction } from './transaction.ts'

let connection: DatabaseSync | undefined
const statements = new Map<string, StatementSync>()

/** Opens the file at first use, and again after `closeDb`. */
export function getDb(): DatabaseSync {
  connection ??= openDb()
  return connection
}

export function closeDb(): void {
  statements.clear()
  connection?.close()
  connection = undefined
}

/** Compiles each text once, so it may hold no values. */
export function prepare(sql: string): StatementSync {
  const known = statements.get(sql)
  if (known) return known
  const statement = getDb().prepare(sql)
  statements.set(sql, statement)
  return statement
}

function openDb(): DatabaseSync {
  const directory = getDataDir()
  const file = join(directory, 'data.db')
  let db: DatabaseSync | undefined
  try {
    mkdirSync(directory, { recursive: true })
    // A backup or a database browser may hold the file for a moment; a message must not be lost for that.
    db = new DatabaseSync(file, { timeout: 2000 })
    // It also opens for reading alone, and then everything new would be lost.
    accessSync(file, constants.W_OK)
    prepareFile(db)
    return db
  } catch (error) {
    db?.close()
    throw new StartError(explainFailure(file, error), { cause: error })
  }
}

function prepareFile(db: DatabaseSync): void {
  inTransaction(db, () => {
    updateSchema(db)
    // Damage further inside must show now, not as an empty list of sessions, and before anything is written.
    db.exec('SELECT *, (SELECT COUNT(*) FROM messages WHERE session_id = sessions.id) FROM sessions')
  })
  db.exec('PRAGMA journal_mode = WAL')
  db.exec('PRAGMA foreign_keys = ON')
  // What has been answered as written outlives a power cut as well.
  db.exec('PRAGMA synchronous = FULL')
}

function explainFailure(file: string, error: unknown): string {
  const { code, errcode = 0, message } = error as NodeJS.ErrnoException & { errcode?: number }
  // The low byte is the kind of the failure, the rest its circumstances.
  switch (code === 'ERR_SQLITE_ERROR' ? SQLITE_FAILURES[errcode & 0xff] : code) {
    case 'damaged':
      return `Your conversations in ${file} cannot be read because the file is damaged: put a backup copy in its place, or move it to another folder to start with an empty list.`
    case 'EACCES':
    case 'EPERM':
    case 'EROFS':
      return `Zenthari may not write to ${file}: give your user account the right to change this file and its folder, then start again.`
    case 'ENOSPC':
      return `There is no space left to open ${file}: free some space on this disk, then start again.`
    case 'EBUSY':
      return `Another program is using ${file}: close it, then start again.`
    default:
      return `Zenthari could not open ${file} (${message}): see to the cause, then start again.`
  }
}

const SQLITE_FAILURES: Record<number, string> = {
  5: 'EBUSY',
  6: 'EBUSY',
  8: 'EACCES',
  11: 'damaged',
  13: 'ENOSPC',
  14: 'EACCES',
  26: 'damaged',
}

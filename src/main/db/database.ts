/** The one connection to `data.db`; every statement runs synchronously on the host's event loop. */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { getDataDir } from '../data-directory.ts'
import { updateSchema } from './schema.ts'

let connection: DatabaseSync | undefined

/** Opens the file at first use, and again after `closeDb`. */
export function getDb(): DatabaseSync {
  connection ??= open()
  return connection
}

export function closeDb(): void {
  connection?.close()
  connection = undefined
}

function open(): DatabaseSync {
  const directory = getDataDir()
  mkdirSync(directory, { recursive: true })
  const db = new DatabaseSync(join(directory, 'data.db'))
  db.exec('PRAGMA journal_mode = WAL; PRAGMA foreign_keys = ON')
  updateSchema(db)
  return db
}

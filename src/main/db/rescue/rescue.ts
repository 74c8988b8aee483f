/**
 * SQLite refuses whole conversations for one damaged page, and forgets all that a log holds when its file is gone.
 * So every row that can still be read is copied into a new file. What was there before is kept beside it.
 */
import { closeSync, copyFileSync, existsSync, fsyncSync, openSync, renameSync, rmSync } from 'node:fs'
import { DatabaseSync, type StatementSync } from 'node:sqlite'
import { nameAside } from '../../damaged-files.ts'
import { ONLY_FOR_THE_USER } from '../../data-directory.ts'
import { openPages } from './pages.ts'
import { findRows } from './rows.ts'
import { findTableOf, remakeTables, type Table } from './tables.ts'

/**
 * Replaces a damaged file by one with all rows that can still be read. Answers where the old file is kept. When no row can
 * be read, nothing is changed, and the answer is undefined.
 */
export function rescueFile(file: string): string | undefined {
  const draft = `${file}.draft`
  rmSync(draft, { force: true })
  closeSync(openSync(draft, 'w', ONLY_FOR_THE_USER))
  try {
    if (!copyRows(file, draft)) return undefined
    const kept = nameAside(file)
    for (const end of ['', '-wal']) {
      if (existsSync(file + end)) copyFileSync(file + end, kept + end)
    }
    renameSync(draft, rescuedName(file))
    finishRescue(file)
    return kept
  } finally {
    rmSync(draft, { force: true })
  }
}

/**
 * Puts the rescued file in its place, also after a host that died in the middle of it. The old log goes first, since it must
 * never meet the new file.
 */
export function finishRescue(file: string): void {
  if (!existsSync(rescuedName(file))) return
  for (const end of ['-wal', '-shm']) rmSync(file + end, { force: true })
  renameSync(rescuedName(file), file)
}

const rescuedName = (file: string) => `${file}.rescued`

/** Answers how many rows there are. Those that describe the tables count as well: a new file has no others. */
function copyRows(from: string, to: string): number {
  const pages = openPages(from)
  const db = new DatabaseSync(to, { enableForeignKeyConstraints: false })
  try {
    const tables = remakeTables(db, findRows(pages))
    db.exec('BEGIN')
    const inserts = new Map<Table, StatementSync>()
    let count = 0
    for (const row of findRows(pages)) {
      count++
      const table = findTableOf(row, tables)
      if (!table) continue
      const insert = inserts.get(table) ?? prepareInsert(db, table)
      inserts.set(table, insert)
      const values = table.columns.map((_column, index) => row.values[index] ?? null)
      insert.run(row.rowid, ...values)
    }
    mendReferences(db)
    db.exec('COMMIT')
    return count
  } finally {
    db.close()
    pages.close()
    const file = openSync(to, 'r+')
    fsyncSync(file)
    closeSync(file)
  }
}

function prepareInsert(db: DatabaseSync, { name, columns }: Table): StatementSync {
  const names = columns.map((column) => `"${column.name}"`).join(', ')
  const places = columns.map(() => ', ?').join('')
  return db.prepare(`INSERT OR IGNORE INTO "${name}" (rowid, ${names}) VALUES (?${places})`)
}

/**
 * A message without its session gets a new one, since no message may be lost. Any other row that refers to a missing one
 * loses the reference or is deleted, as its table says.
 */
function mendReferences(db: DatabaseSync): void {
  db.exec(`
    INSERT INTO sessions (id, title, mode, created_at, updated_at)
    SELECT session_id, 'New Conversation', 'chat', min(created_at), max(created_at) FROM messages
    WHERE session_id NOT IN (SELECT id FROM sessions) GROUP BY session_id`)
  for (const { table, rowid, fkid } of db.prepare('PRAGMA foreign_key_check').all()) {
    const keys = db.prepare('SELECT "from", on_delete FROM pragma_foreign_key_list(?) WHERE id = ?')
    const key = keys.get(String(table), Number(fkid))
    const change =
      key?.on_delete === 'SET NULL' ? `UPDATE "${table}" SET "${key.from}" = NULL` : `DELETE FROM "${table}"`
    db.prepare(`${change} WHERE rowid = ?`).run(rowid ?? null)
  }
}

/**
 * Statements on the one connection. Values never become part of the SQL; tables and columns come from the
 * code that calls, never from outside.
 */
import type { SQLInputValue, StatementSync } from 'node:sqlite'
import { getDb } from './database.ts'

type Values = Record<string, SQLInputValue | undefined>

export function findAll<Row>(sql: string, ...values: SQLInputValue[]): Row[] {
  return prepare(sql).all(...values) as Row[]
}

export function findOne<Row>(sql: string, ...values: SQLInputValue[]): Row | null {
  return (prepare(sql).get(...values) as Row | undefined) ?? null
}

export function run(sql: string, ...values: SQLInputValue[]): void {
  prepare(sql).run(...values)
}

/** What is undefined is stored as NULL. */
export function insert(table: string, values: Values, verb: 'INSERT' | 'INSERT OR REPLACE' = 'INSERT'): void {
  const columns = Object.keys(values)
  run(
    `${verb} INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    ...Object.values(values).map((value) => value ?? null),
  )
}

/** What is undefined keeps its column; null clears it. */
export function update(table: string, id: string, values: Values): void {
  const changes = Object.entries(values).filter(([, value]) => value !== undefined)
  if (!changes.length) return
  run(
    `UPDATE ${table} SET ${changes.map(([column]) => `${column} = ?`).join(', ')} WHERE id = ?`,
    ...changes.map(([, value]) => value as SQLInputValue),
    id,
  )
}

/** All of the work or nothing of it. */
export function inTransaction(work: () => void): void {
  const db = getDb()
  db.exec('BEGIN IMMEDIATE')
  try {
    work()
    db.exec('COMMIT')
  } catch (error) {
    if (db.isTransaction) db.exec('ROLLBACK')
    throw error
  }
}

function prepare(sql: string): StatementSync {
  return getDb().prepare(sql)
}

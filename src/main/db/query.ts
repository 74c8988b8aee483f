/**
 * Statements on the one connection. Values never become part of the SQL; the names of tables and columns
 * come from the calling code, never from outside.
 */
import type { SQLInputValue } from 'node:sqlite'
import { prepare } from './database.ts'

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
export function insert(table: string, values: Values): void {
  const columns = Object.keys(values)
  run(
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    ...Object.values(values).map((value) => value ?? null),
  )
}

/** What is undefined keeps its column; null clears it. */
export function update(table: string, id: string, values: Values): void {
  const columns = Object.keys(values).filter((column) => values[column] !== undefined)
  if (!columns.length) return
  run(
    `UPDATE ${table} SET ${columns.map((column) => `${column} = ?`).join(', ')} WHERE id = ?`,
    ...columns.map((column) => values[column] ?? null),
    id,
  )
}

/**
 * Statements on the one connection. Values never become part of the SQL; the names of tables and columns
 * come from the calling code, never from outside.
 */
import type { SQLInputValue, StatementSync } from 'node:sqlite'
import { prepare } from './database.ts'

type Values = Record<string, SQLInputValue | undefined>

export function findAll<Row>(sql: string, ...values: SQLInputValue[]): Row[] {
  const statement = prepare(sql)
  try {
    return statement.all(...values) as Row[]
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ERR_OUT_OF_RANGE') throw error
    return readLargeNumbers(statement, values) as Row[]
  }
}

export function findOne<Row>(sql: string, ...values: SQLInputValue[]): Row | null {
  return findAll<Row>(sql, ...values)[0] ?? null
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

/**
 * Imported conversations may count their time in nanoseconds, which no number holds exactly. One such row would
 * otherwise hide all the others.
 */
function readLargeNumbers(statement: StatementSync, values: SQLInputValue[]): object[] {
  statement.setReadBigInts(true)
  try {
    return statement.all(...values).map((row) => {
      const columns = Object.entries(row).map(([name, value]) => [name, asNumber(value)])
      return Object.fromEntries(columns)
    })
  } finally {
    statement.setReadBigInts(false)
  }
}

function asNumber<Value>(value: Value): Value | number {
  return typeof value === 'bigint' ? Number(value) : value
}

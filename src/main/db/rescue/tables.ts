/** Tells by its values to which table a row belongs, since the page above it, which says so, may be lost. */
import type { DatabaseSync } from 'node:sqlite'
import { updateSchema } from '../schema.ts'
import type { FoundRow, Value } from './rows.ts'

export interface Table {
  name: string
  columns: { name: string; type: string; notnull: number }[]
}

/** Makes the tables as the damaged file describes them, since their columns may be in another order than in a new file. */
export function remakeTables(db: DatabaseSync, rows: Iterable<FoundRow>): Table[] {
  for (const row of rows) {
    if (!isDescription(row) || row.values[0] !== 'table') continue
    try {
      db.exec(String(row.values[4]))
    } catch (error) {
      console.error('[DB] The description of a table is damaged, so it gets the usual one:', error)
    }
  }
  updateSchema(db)
  // The texts for the search are made anew from the messages that are left.
  const names = db
    .prepare("SELECT name FROM sqlite_schema WHERE type = 'table' AND name <> 'session_texts'")
    .all()
  const describe = db.prepare('SELECT name, type, "notnull" FROM pragma_table_info(?)')
  return names.map(({ name }) => ({ name: String(name), columns: describe.all(String(name)) }) as Table)
}

/** How the file itself describes a table, an index or a trigger. */
const isDescription = ({ values: [type, , , , sql] }: FoundRow): boolean =>
  ['table', 'index', 'trigger'].includes(String(type)) && String(sql).startsWith('CREATE ')

export function findTableOf(row: FoundRow, tables: Table[]): Table | undefined {
  // Judged by its values alone, a row that describes a table could also be a question to a bot.
  if (isDescription(row)) return undefined
  const { values } = row
  return tables.find(
    ({ columns }) =>
      values.length <= columns.length &&
      // A column that came later is missing in the rows from before, so it can hold nothing.
      columns.every((column, index) => fits(values[index] ?? null, column)),
  )
}

function fits(value: Value, { type, notnull }: Table['columns'][number]): boolean {
  if (value === null) return !notnull
  return type === 'TEXT' ? typeof value === 'string' : typeof value !== 'string'
}

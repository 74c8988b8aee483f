/**
 * How the fields of a record stand in its table of the database: one list for each kind of record, which serves both
 * directions. A field without a value is a column that holds NULL.
 */

/** A column whose content is not the value itself. */
interface Converted<Column extends string, Value> {
  column: Column
  write(value: Value | null): string | number | null
  read(stored: unknown): Value
}

type Columns = Record<string, string | Converted<string, unknown>>
type Stored = string | number | null

export const flag = <Column extends string>(column: Column): Converted<Column, boolean> => ({
  column,
  write: Number,
  read: (stored) => stored === 1,
})

export const json =
  <Value>() =>
  <Column extends string>(column: Column): Converted<Column, Value> => ({
    column,
    write: (value) => value && JSON.stringify(value),
    read: (stored) => parseUndamaged<Value>(String(stored)),
  })

/** A damaged value costs only its own field, not all records of the list. */
function parseUndamaged<Value>(text: string): Value {
  try {
    return JSON.parse(text)
  } catch (error) {
    console.error('[DB] A stored value cannot be read:', error)
    return undefined as Value
  }
}

type ColumnOf<Entry> = Entry extends { column: infer Column } ? Column : Entry
type ValueOf<Row, Entry> =
  Entry extends Converted<string, infer Value> ? Value : NonNullable<Row[Entry & keyof Row]>
type CanBeEmpty<Row, Entry> = null extends Row[ColumnOf<Entry> & keyof Row] ? true : false

/** The fields of the record that a row holds. */
export type RecordOf<Row, List extends Columns> = {
  -readonly [Name in keyof List as CanBeEmpty<Row, List[Name]> extends true ? never : Name]: ValueOf<
    Row,
    List[Name]
  >
} & {
  -readonly [Name in keyof List as CanBeEmpty<Row, List[Name]> extends true ? Name : never]?: ValueOf<
    Row,
    List[Name]
  >
}

/** A record on its way into the database, where null is as good as no value. */
export type NewRecord<Fields> = {
  [Name in keyof Fields]: undefined extends Fields[Name] ? Fields[Name] | null : Fields[Name]
}

/** An absent field keeps its column, and null clears it. */
export type PatchOf<Fields> = Partial<NewRecord<Omit<Fields, FixedField>>>

const FIXED_FIELDS = ['id', 'sessionId', 'createdAt'] as const
type FixedField = (typeof FIXED_FIELDS)[number]

/** Every column of the list; undefined where the record says nothing about it. */
export function toColumns(columns: Columns, record: object): Record<string, Stored | undefined> {
  const values = record as Record<string, never>
  return Object.fromEntries(
    Object.entries(columns).map(([name, entry]) => {
      const value = values[name]
      if (typeof entry === 'string') return [entry, value]
      return [entry.column, value === undefined ? undefined : entry.write(value)]
    }),
  )
}

export function toPatch(columns: Columns, patch: object): Record<string, Stored | undefined> {
  const fixed = FIXED_FIELDS.map((name) => [name, undefined])
  return toColumns(columns, { ...patch, ...Object.fromEntries(fixed) })
}

export function toRecord<Row extends object, List extends Columns>(
  columns: List,
  row: Row,
): RecordOf<Row, List> {
  const stored = row as Record<string, Stored>
  const fields = Object.entries(columns).flatMap(([name, entry]) => {
    const isPlain = typeof entry === 'string'
    const value = stored[isPlain ? entry : entry.column] ?? null
    // An empty text is a value in a column of plain text, but none in a converted one, such as JSON.
    if (value === null || (value === '' && !isPlain)) return []
    return [[name, isPlain ? value : entry.read(value)]]
  })
  return Object.fromEntries(fields)
}

/** The fields of a larger object that have a column, with null for those that it lacks. */
export function pickFields<Source extends object, List extends Columns>(
  columns: List,
  source: Source,
): NewRecord<Pick<Source, keyof Source & keyof List>> {
  const fields = Object.keys(columns).map((name) => [name, source[name as keyof Source] ?? null])
  return Object.fromEntries(fields)
}

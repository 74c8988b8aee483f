/**
 * Finds the rows of a database file page by page, so that none is missed when the order above them is lost. The layout is
 * that of https://sqlite.org/fileformat2.html
 */
import type { Pages } from './pages.ts'

export type Value = string | bigint | number | Buffer | null

export interface FoundRow {
  rowid: bigint
  values: Value[]
}

const LEAF_OF_TABLE = 0x0d

export function* findRows(pages: Pages): Generator<FoundRow> {
  const free = findFreePages(pages)
  for (let number = 1; number <= pages.count; number++) {
    if (!free.has(number)) yield* findRowsOn(pages, number)
  }
}

/** Free pages are passed over, since deleted rows still stand on them. */
function findFreePages(pages: Pages): Set<number> {
  const free = new Set<number>()
  attempt(() => {
    let next = pages.read(1).readUInt32BE(32)
    while (next && !free.has(next)) {
      free.add(next)
      const list = pages.read(next)
      const count = Math.min(list.readUInt32BE(4), list.length / 4 - 2)
      for (let index = 0; index < count; index++) free.add(list.readUInt32BE(8 + 4 * index))
      next = list.readUInt32BE(0)
    }
  })
  return free
}

function* findRowsOn(pages: Pages, number: number): Generator<FoundRow> {
  const page = attempt(() => pages.read(number))
  const header = number === 1 ? 100 : 0
  if (page?.[header] !== LEAF_OF_TABLE) return
  const count = Math.min(page.readUInt16BE(header + 3), page.length / 4)
  for (let index = 0; index < count; index++) {
    const row = attempt(() => readRow(pages, page, page.readUInt16BE(header + 8 + 2 * index)))
    if (row) yield row
  }
}

function readRow(pages: Pages, page: Buffer, place: number): FoundRow {
  const reader = { bytes: page, place }
  const length = Number(readVariable(reader))
  const rowid = BigInt.asIntN(64, readVariable(reader))
  return { rowid, values: readValues(readContent(pages, page, reader.place, length)) }
}

/** A row that does not fit on its page goes on on others, each of which begins with the number of the next. */
function readContent(pages: Pages, page: Buffer, place: number, length: number): Buffer {
  const size = page.length
  if (length > pages.count * size) throw new RangeError('The row is longer than the file.')
  if (length <= size - 35) return takeBytes(page, place, length)
  const least = Math.floor(((size - 12) * 32) / 255) - 23
  const fitting = least + ((length - least) % (size - 4))
  const here = fitting <= size - 35 ? fitting : least
  const parts = [takeBytes(page, place, here)]
  let next = page.readUInt32BE(place + here)
  for (let left = length - here; left > 0; left -= size - 4) {
    const more = pages.read(next)
    parts.push(more.subarray(4, 4 + left))
    next = more.readUInt32BE(0)
  }
  if (next) throw new RangeError('The row goes on beyond its length.')
  return Buffer.concat(parts)
}

function readValues(content: Buffer): Value[] {
  const types = { bytes: content, place: 0 }
  const headerLength = Number(readVariable(types))
  const values: Value[] = []
  let place = headerLength
  while (types.place < headerLength) {
    const type = Number(readVariable(types))
    const length = type >= 12 ? (type - 12) >> 1 : ([0, 1, 2, 3, 4, 6, 8, 8, 0, 0][type] ?? Number.NaN)
    values.push(readValue(type, takeBytes(content, place, length)))
    place += length
  }
  return values
}

function readValue(type: number, bytes: Buffer): Value {
  if (type >= 12) return type % 2 ? bytes.toString() : bytes
  if (type === 0) return null
  if (type === 7) return bytes.readDoubleBE()
  if (type >= 8) return BigInt(type - 8)
  return BigInt.asIntN(bytes.length * 8, BigInt(`0x${bytes.toString('hex')}`))
}

/** A whole number of one to nine bytes: seven bits in each, and all eight of the ninth. */
function readVariable(reader: { bytes: Buffer; place: number }): bigint {
  let value = 0n
  for (let count = 1; count <= 9; count++) {
    const byte = reader.bytes.readUInt8(reader.place++)
    if (count === 9) return (value << 8n) | BigInt(byte)
    value = (value << 7n) | BigInt(byte & 0x7f)
    if (byte < 0x80) break
  }
  return value
}

function takeBytes(bytes: Buffer, place: number, length: number): Buffer {
  if (!(length >= 0 && place + length <= bytes.length)) throw new RangeError('The row is cut off.')
  return bytes.subarray(place, place + length)
}

/** Answers nothing for what cannot be read: that is the damage, and all the rest can still be rescued. */
function attempt<Result>(read: () => Result): Result | undefined {
  try {
    return read()
  } catch (error) {
    if (error instanceof RangeError) return undefined
    throw error
  }
}

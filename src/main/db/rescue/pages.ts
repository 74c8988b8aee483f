/**
 * The pages of a database file without SQLite, which refuses a damaged one. A page that the log beside the file
 * holds is newer than that of the file, and may be the only one: the file may have been emptied or lost.
 */
import { readLog } from './log.ts'
import { openPart } from './part.ts'

export interface Pages {
  count: number
  isLogDamaged: boolean
  /** Throws for a page that is not there. */
  read(number: number): Buffer
  close(): void
}

const FILE_MARK = 'SQLite format 3\0'
const USUAL_PAGE_SIZE = 4096
const PAGE_SIZES = Array.from({ length: 8 }, (_, power) => 512 << power)

export function openPages(path: string): Pages {
  const file = openPart(path)
  const log = openPart(`${path}-wal`)
  const fileHeader = file.read(0, 100)
  const size = findPageSize(fileHeader, log.read(0, 32))
  const { pages: inLog, isDamaged } = readLog(log, size)

  return {
    count: inLog.keys().reduce((most, number) => Math.max(most, number), Math.ceil(file.size / size)),
    isLogDamaged: isDamaged,
    read(number) {
      const place = inLog.get(number)
      const page = place === undefined ? file.read((number - 1) * size, size) : log.read(place, size)
      if (page.length < size) throw new RangeError(`There is no page ${number}.`)
      return page
    },
    close() {
      file.close()
      log.close()
    },
  }
}

function findPageSize(fileHeader: Buffer, logHeader: Buffer): number {
  if (fileHeader.toString('latin1', 0, 16) === FILE_MARK) {
    const size = fileHeader.readUInt16BE(16)
    // The largest size does not fit into these two bytes.
    return size === 1 ? 65_536 : size
  }
  const size = logHeader.length > 12 ? logHeader.readUInt32BE(8) : 0
  return PAGE_SIZES.includes(size) ? size : USUAL_PAGE_SIZE
}

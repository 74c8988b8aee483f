/**
 * Reads the pages of a database file without SQLite, which refuses a damaged one. A page that the log beside the file holds
 * is newer than that of the file, and may be the only one: the file may have been emptied or lost.
 */
import { closeSync, existsSync, fstatSync, openSync, readSync } from 'node:fs'

export interface Pages {
  count: number
  /** Throws for a page that is not there. */
  read(number: number): Buffer
  close(): void
}

const FILE_MARK = 'SQLite format 3\0'
const LOG_HEADER = 32
const FRAME_HEADER = 24
const USUAL_PAGE_SIZE = 4096

export function openPages(path: string): Pages {
  const file = openPart(path)
  const log = openPart(`${path}-wal`)
  const fileHeader = file.read(0, 100)
  const logHeader = log.read(0, LOG_HEADER)
  const size = findPageSize(fileHeader, logHeader)
  const inLog = findLoggedPages(log, logHeader, size)

  return {
    count: inLog.keys().reduce((most, number) => Math.max(most, number), Math.ceil(file.size / size)),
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

interface Part {
  size: number
  /** Answers fewer bytes at the end of the file. */
  read(place: number, length: number): Buffer
  close(): void
}

function openPart(path: string): Part {
  if (!existsSync(path)) return { size: 0, read: () => Buffer.alloc(0), close: () => undefined }
  const file = openSync(path, 'r')
  return {
    size: fstatSync(file).size,
    read(place, length) {
      if (place < 0) return Buffer.alloc(0)
      const bytes = Buffer.alloc(length)
      return bytes.subarray(0, readSync(file, bytes, 0, length, place))
    },
    close: () => closeSync(file),
  }
}

function findPageSize(fileHeader: Buffer, logHeader: Buffer): number {
  if (logHeader.length === LOG_HEADER) return logHeader.readUInt32BE(8)
  if (fileHeader.toString('latin1', 0, 16) !== FILE_MARK) return USUAL_PAGE_SIZE
  const size = fileHeader.readUInt16BE(16)
  // The largest size, 65,536, does not fit into these two bytes, so 1 stands for it.
  return size === 1 ? 65_536 : size
}

/** Finds the newest version of each page in the log. What follows the last finished transaction does not count. */
function findLoggedPages(log: Part, header: Buffer, size: number): Map<number, number> {
  const finished = new Map<number, number>()
  const open = new Map<number, number>()
  const mark = header.subarray(16, 24)
  for (let place = LOG_HEADER; place + FRAME_HEADER + size <= log.size; place += FRAME_HEADER + size) {
    const frame = log.read(place, FRAME_HEADER)
    // SQLite reuses the log from its start, so what does not match the header is left over from before.
    if (!frame.subarray(8, 16).equals(mark)) break
    open.set(frame.readUInt32BE(0), place + FRAME_HEADER)
    const isFinished = frame.readUInt32BE(4) > 0
    if (!isFinished) continue
    for (const [number, content] of open) finished.set(number, content)
    open.clear()
  }
  return finished
}

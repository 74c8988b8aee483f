/**
 * The log beside a database file, without SQLite, which reads it only as far as to the first damaged frame and throws the
 * rest away. Each frame holds a page, and its checksum goes on from that of the frame before.
 */
import type { Part } from './part.ts'

const HEADER = 32
const FRAME_HEADER = 24
/** The second one comes from machines where the first byte of a number is the largest. */
const MARKS = [0x377f0682, 0x377f0683]

interface Log {
  /** Where the newest of each page stands. */
  pages: Map<number, number>
  /** Something that was stored for good stands behind what is damaged. */
  isDamaged: boolean
}

/** What follows the last finished transaction does not count: a process or a machine ended in the middle of it. */
export function readLog(log: Part, pageSize: number): Log {
  const pages = new Map<number, number>()
  const open = new Map<number, number>()
  const header = log.read(0, HEADER)
  if (header.length < HEADER) return { pages, isDamaged: false }
  const sum = createSum(header)
  let isBroken = !isWhole(header)
  let isDamaged = false
  let before = header.subarray(24)
  let salt = isBroken ? undefined : header.subarray(16, 24)
  const length = FRAME_HEADER + pageSize
  for (let place = HEADER; place + length <= log.size; place += length) {
    const frame = log.read(place, length)
    const isRight = sum([frame.subarray(0, 8), frame.subarray(FRAME_HEADER)], before).equals(
      frame.subarray(16, 24),
    )
    before = frame.subarray(16, 24)
    isBroken ||= !isRight
    if (!isRight) continue
    // The log is written over from its start: from here on it is older than that.
    salt ??= frame.subarray(8, 16)
    if (!salt.equals(frame.subarray(8, 16))) break
    open.set(frame.readUInt32BE(0), place + FRAME_HEADER)
    const isFinished = frame.readUInt32BE(4) > 0
    if (!isFinished) continue
    isDamaged ||= isBroken
    for (const [number, content] of open) pages.set(number, content)
    open.clear()
  }
  return { pages, isDamaged }
}

const isWhole = (header: Buffer) =>
  MARKS.includes(header.readUInt32BE(0)) &&
  createSum(header)([header.subarray(0, 24)], Buffer.alloc(8)).equals(header.subarray(24))

function createSum(header: Buffer) {
  const isBigEndian = header.readUInt32BE(0) === MARKS[1]
  return (parts: Buffer[], before: Buffer): Buffer => {
    let [first, second] = [before.readUInt32BE(0), before.readUInt32BE(4)]
    for (const part of parts) {
      const words = new DataView(part.buffer, part.byteOffset, part.length)
      for (let place = 0; place < part.length; place += 8) {
        first = (first + words.getUint32(place, !isBigEndian) + second) >>> 0
        second = (second + words.getUint32(place + 4, !isBigEndian) + first) >>> 0
      }
    }
    const sum = Buffer.alloc(8)
    sum.writeUInt32BE(first, 0)
    sum.writeUInt32BE(second, 4)
    return sum
  }
}

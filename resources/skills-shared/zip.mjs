/** Reading and writing zip archives, which is what the files of office programs are. */
import { crc32, deflateRawSync, inflateRawSync } from 'node:zlib'
import { Refusal } from './command-line.mjs'

const END = 0x06054b50
const CENTRAL = 0x02014b50
const LOCAL = 0x04034b50
/** The most that a single file may unpack to: a small archive can hold endless zeros. */
const LARGEST_FILE = 1 << 30

/** The files by their names, in their order; each is unpacked when it is read. */
export function openZip(bytes) {
  try {
    return listFiles(bytes)
  } catch (error) {
    // A `RangeError` means that the list of contents names places behind the end of the file.
    if (error instanceof RangeError) throw new Refusal('This file is damaged or incomplete.')
    throw error
  }
}

function listFiles(bytes) {
  let end = bytes.length - 22
  while (end >= 0 && bytes.readUInt32LE(end) !== END) end -= 1
  if (end < 0) throw new Refusal('This file is damaged or incomplete: it has no list of contents at its end.')
  const files = new Map()
  let place = bytes.readUInt32LE(end + 16)
  for (let count = bytes.readUInt16LE(end + 10); count > 0; count -= 1) {
    if (bytes.readUInt32LE(place) !== CENTRAL)
      throw new Refusal('This file is damaged: its list of contents breaks off.')
    const method = bytes.readUInt16LE(place + 10)
    const packedSize = bytes.readUInt32LE(place + 20)
    const nameSize = bytes.readUInt16LE(place + 28)
    const local = bytes.readUInt32LE(place + 42)
    const name = bytes.toString('utf8', place + 46, place + 46 + nameSize)
    const start = local + 30 + bytes.readUInt16LE(local + 26) + bytes.readUInt16LE(local + 28)
    files.set(name, {
      method,
      packed: bytes.subarray(start, start + packedSize),
      crc: bytes.readUInt32LE(place + 16),
      size: bytes.readUInt32LE(place + 24),
    })
    place += 46 + nameSize + bytes.readUInt16LE(place + 30) + bytes.readUInt16LE(place + 32)
  }
  return files
}

export function unpack({ method, packed }, most = LARGEST_FILE) {
  if (method === 0) return packed
  if (method !== 8)
    throw new Refusal('This file is packed in a way that cannot be read here. Ask the user to save it anew.')
  try {
    return inflateRawSync(packed, { maxOutputLength: most })
  } catch (error) {
    const isTooLarge = error.code === 'ERR_BUFFER_TOO_LARGE'
    throw new Refusal(
      isTooLarge
        ? 'This file is too large once it is unpacked.'
        : 'This file is damaged: a part of it cannot be unpacked.',
    )
  }
}

export function pack(content) {
  const bytes = Buffer.from(content)
  return { method: 8, packed: deflateRawSync(bytes), crc: crc32(bytes), size: bytes.length }
}

export function writeZip(files) {
  const parts = []
  const list = []
  let offset = 0
  for (const [name, { method, packed, crc, size }] of files) {
    const label = Buffer.from(name)
    const common = Buffer.alloc(26)
    common.writeUInt16LE(20, 0)
    common.writeUInt16LE(0x800, 2) // names in UTF-8
    common.writeUInt16LE(method, 4)
    common.writeUInt16LE(0x21, 8) // 1980-01-01, the first day that a zip archive can tell
    common.writeUInt32LE(crc, 10)
    common.writeUInt32LE(packed.length, 14)
    common.writeUInt32LE(size, 18)
    common.writeUInt16LE(label.length, 22)
    const head = Buffer.alloc(4)
    head.writeUInt32LE(LOCAL)
    parts.push(head, common, label, packed)
    const entry = Buffer.alloc(6)
    entry.writeUInt32LE(CENTRAL)
    entry.writeUInt16LE(20, 4)
    const rest = Buffer.alloc(14)
    rest.writeUInt32LE(offset, 10)
    list.push(entry, common, rest, label)
    offset += 30 + label.length + packed.length
  }
  const contents = Buffer.concat(list)
  const end = Buffer.alloc(22)
  end.writeUInt32LE(END)
  end.writeUInt16LE(files.size, 8)
  end.writeUInt16LE(files.size, 10)
  end.writeUInt32LE(contents.length, 12)
  end.writeUInt32LE(offset, 16)
  return Buffer.concat([...parts, contents, end])
}

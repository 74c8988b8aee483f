/** Size and type of a picture that is put into a document. */
import { readFile } from 'node:fs/promises'
import { isAbsolute, resolve } from 'node:path'
import querystring from 'node:querystring'
import { asStored, Refusal } from './command-line.mjs'

const TYPES = { png: 'image/png', jpeg: 'image/jpeg', gif: 'image/gif' }

/** `source` as it stands in a text that lies in `folder`. */
export async function readPicture(source, folder) {
  if (/^https?:|^data:/.test(source)) {
    throw new Refusal(
      `The picture ${source.slice(0, 100)} is not a file. Save it beside the text first and name that file.`,
    )
  }
  const name = source.replace(/^file:\/\//, '')
  const path = asStored(isAbsolute(name) ? name : resolve(folder, name))
  const bytes = await readFile(path).catch((error) => {
    if (error.code === 'ENOENT' && name.includes('%'))
      return readFile(resolve(folder, querystring.unescape(name)))
    throw error
  })
  const size = measure(bytes)
  if (!TYPES[size?.type])
    throw new Refusal(
      `${path} is no PNG, JPEG or GIF. Convert it first, for example with the skill "pictures".`,
    )
  return { bytes, ...size, mediaType: TYPES[size.type] }
}

export function measure(bytes) {
  if (bytes.toString('latin1', 1, 4) === 'PNG') {
    return { type: 'png', width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }
  }
  if (bytes.toString('latin1', 0, 3) === 'GIF') {
    return { type: 'gif', width: bytes.readUInt16LE(6), height: bytes.readUInt16LE(8) }
  }
  if (bytes.toString('latin1', 8, 15) === 'WEBPVP8') return measureWebp(bytes)
  if (bytes[0] !== 0xff || bytes[1] !== 0xd8) return undefined
  let place = 2
  while (place + 9 < bytes.length) {
    const mark = bytes[place + 1]
    // The frame says the size; of the marks around it these three are something else.
    if (mark >= 0xc0 && mark <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(mark)) {
      return { type: 'jpeg', height: bytes.readUInt16BE(place + 5), width: bytes.readUInt16BE(place + 7) }
    }
    place += 2 + bytes.readUInt16BE(place + 2)
  }
  return undefined
}

/** Three kinds of it say their size in three ways. */
function measureWebp(bytes) {
  const kind = String.fromCharCode(bytes[15])
  if (kind === 'X')
    return { type: 'webp', width: bytes.readUIntLE(24, 3) + 1, height: bytes.readUIntLE(27, 3) + 1 }
  if (kind === ' ')
    return { type: 'webp', width: bytes.readUInt16LE(26) & 0x3fff, height: bytes.readUInt16LE(28) & 0x3fff }
  const bits = bytes.readUInt32LE(21)
  return { type: 'webp', width: (bits & 0x3fff) + 1, height: ((bits >> 14) & 0x3fff) + 1 }
}

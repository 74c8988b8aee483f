/** Unpacks the streams of PDF files. */
import { constants, inflateRawSync, inflateSync } from 'node:zlib'
import { Name } from './pdf-syntax.mjs'

/**
 * 536,870,912 bytes, the most that inflating or LZW may yield in one step.
 */
const LARGEST = 1 << 29

/** Answers undefined for pictures in formats of their own, such as JPEG. */
export function unpackStream(bytes, filters, settings) {
  // Filters apply in the order listed, each to the result of the one before and with the settings
  // at its own index. Without filters the bytes come back as they are.
  let content = bytes
  for (const [index, filter] of filters.entries()) {
    const unpack = UNPACK[filter instanceof Name ? filter.value : '']
    if (!unpack) return undefined
    content = unpack(content, settings[index] instanceof Map ? settings[index] : new Map())
  }
  return content
}

const inflate = (bytes, settings) => {
  // Of a damaged stream, the part that can be unpacked is kept.
  const options = { finishFlush: constants.Z_SYNC_FLUSH, maxOutputLength: LARGEST }
  let content
  try {
    content = inflateSync(bytes, options)
  } catch {
    try {
      // Skipping the two header bytes and reading raw deflate helps where the header or the
      // checksum is wrong. If that fails too, or the result exceeds the limit, the stream counts
      // as empty.
      content = inflateRawSync(bytes.subarray(2), options)
    } catch {
      return Buffer.alloc(0)
    }
  }
  return unpredict(content, settings)
}

const UNPACK = {
  FlateDecode: inflate,
  Fl: inflate,
  LZWDecode: (bytes, settings) => unpredict(unpackLzw(bytes, settings.get('EarlyChange') ?? 1), settings),
  ASCIIHexDecode: (bytes) => Buffer.from(bytes.toString('latin1').replace(/>[\s\S]*|[^\da-f]/gi, ''), 'hex'),
  ASCII85Decode: unpack85,
  A85: unpack85,
  RunLengthDecode: unpackRuns,
  Crypt: (bytes) => bytes,
}

/** Rows were stored as differences from those above them. */
function unpredict(bytes, settings) {
  // From 10 on, every row names its own method in its first byte, so the exact number does not
  // matter.
  const predictor = settings.get('Predictor') ?? 1
  if (predictor < 10) return bytes
  // The distance to the same byte of the pixel on the left: 3 for three colours of 8 bits, and at
  // least 1 when pixels are smaller than a byte.
  const size = Math.max(
    1,
    Math.ceil(((settings.get('Colors') ?? 1) * (settings.get('BitsPerComponent') ?? 8)) / 8),
  )
  const width = Math.ceil(
    ((settings.get('Columns') ?? 1) *
      (settings.get('Colors') ?? 1) *
      (settings.get('BitsPerComponent') ?? 8)) /
      8,
  )
  // Each row is one byte longer than its data, for the method. An incomplete last row is dropped.
  const rows = Math.floor(bytes.length / (width + 1))
  const result = Buffer.alloc(rows * width)
  for (let row = 0; row < rows; row += 1) {
    const kind = bytes[row * (width + 1)]
    for (let column = 0; column < width; column += 1) {
      const place = row * width + column
      const left = column >= size ? result[place - size] : 0
      const up = row ? result[place - width] : 0
      const corner = row && column >= size ? result[place - width - size] : 0
      // The neighbours come from `result`, as differences refer to unpacked bytes; those outside
      // the picture count as 0, and so does the guess of an unknown method. Storing in a buffer
      // wraps at 256, so 200 and 100 give 44, as the format needs.
      const guess = [0, left, up, (left + up) >> 1, paeth(left, up, corner)][kind] ?? 0
      result[place] = bytes[row * (width + 1) + 1 + column] + guess
    }
  }
  return result
}

/**
 * Chooses the neighbour closest to left + up - corner. For 10, 20 and 12 that sum is 18, the
 * distances are 8, 2 and 6, and `up` wins. On a tie left goes before up, and up before corner.
 */
function paeth(left, up, corner) {
  const [one, two, three] = [Math.abs(up - corner), Math.abs(left - corner), Math.abs(left + up - 2 * corner)]
  if (one <= two && one <= three) return left
  return two <= three ? up : corner
}

function unpackLzw(bytes, early) {
  const parts = []
  let length = 0
  let table = []
  const reset = () => {
    // Codes 256 and 257 are commands. Their empty entries keep the numbering right, so the first
    // learned entry becomes 258.
    table = Array.from({ length: 258 }, (_, code) => Buffer.from(code < 256 ? [code] : []))
  }
  reset()
  let [bits, count, width, previous] = [0, 0, 9, undefined]
  for (const byte of bytes) {
    bits = ((bits << 8) | byte) & 0xffffff
    count += 8
    // One byte completes at most one code, since codes have nine bits or more. At most 19 bits
    // wait here, which fit the mask of 24.
    if (count < width) continue
    const code = (bits >> (count - width)) & ((1 << width) - 1)
    count -= width
    if (code === 257) break
    if (code === 256) {
      reset()
      width = 9
      previous = undefined
      continue
    }
    // A code may name the very entry that it is about to create. That entry is the previous one
    // followed by its own first letter.
    const entry = table[code] ?? (previous && Buffer.concat([previous, previous.subarray(0, 1)]))
    if (!entry) break
    parts.push(entry)
    length += entry.length
    // A code of twelve bits may stand for thousands of letters, so the length is limited.
    if (length > LARGEST) return Buffer.alloc(0)
    if (previous) table.push(Buffer.concat([previous, entry.subarray(0, 1)]))
    previous = entry
    // With `early` at 1, codes grow to ten bits once the table has 511 entries; with 0, at 512.
    width = Math.min(12, Math.max(9, Math.floor(Math.log2(table.length + early)) + 1))
  }
  return Buffer.concat(parts)
}

function unpack85(bytes) {
  const text = bytes
    .toString('latin1')
    .replace(/~>[\s\S]*|\s/g, '')
    .replaceAll('z', '!!!!!')
  const found = []
  for (let place = 0; place < text.length; place += 5) {
    const group = text.slice(place, place + 5)
    let value = 0
    // A short last group is filled up with the highest digit and yields one byte fewer than it has
    // signs: three signs give two bytes. Dividing replaces shifting because the value can exceed
    // 31 bits.
    for (const sign of group.padEnd(5, 'u')) value = value * 85 + sign.charCodeAt(0) - 33
    found.push(
      ...[24, 16, 8, 0].slice(0, group.length - 1).map((shift) => Math.floor(value / 2 ** shift) & 255),
    )
  }
  return Buffer.from(found)
}

function unpackRuns(bytes) {
  const parts = []
  let place = 0
  while (place < bytes.length && bytes[place] !== 128) {
    // Below 128, the next length + 1 bytes are copied; above, one byte is repeated 257 - length
    // times, so 254 means three copies. 128 ends the data.
    const length = bytes[place]
    if (length < 128) parts.push(bytes.subarray(place + 1, place + 2 + length))
    else parts.push(Buffer.alloc(257 - length, bytes[place + 1]))
    place += length < 128 ? length + 2 : 2
  }
  return Buffer.concat(parts)
}

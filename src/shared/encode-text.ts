/**
 * For each encoding from before Unicode, the bytes of every character. Browsers can only decode these encodings, so the
 * table is made by decoding all that can be written in them.
 */
const encodings = new Map<string, Uint32Array>()

/** Undefined when the encoding lacks a character of the text. */
export function encodeText(text: string, encoding: string): Uint8Array<ArrayBuffer> | undefined {
  if (encoding.startsWith('utf-16')) return encodeUtf16(text, encoding === 'utf-16le')
  const codes = encodings.get(encoding) ?? readCodes(encoding)
  encodings.set(encoding, codes)
  // A letter takes four bytes at most, and most take fewer.
  let bytes = new Uint8Array(text.length * 2 + 4)
  let length = 0
  for (let at = 0; at < text.length; at++) {
    const letter = text.codePointAt(at) ?? 0
    if (letter > 0xffff) at++
    const isRare = letter > 0xffff && encoding === NEWER_CHINESE
    const code = isRare ? codeOfFour(FIRST_RARE + letter - 0x10000) : (codes[letter] ?? 0)
    if (!code && letter) return undefined
    if (length + 4 > bytes.length) bytes = widen(bytes)
    if (code > 0xffff) {
      bytes[length++] = code >>> 24
      bytes[length++] = (code >> 16) & 0xff
    }
    if (code > 0xff) bytes[length++] = (code >> 8) & 0xff
    bytes[length++] = code & 0xff
  }
  return bytes.slice(0, length)
}

/** The first sign that the encoding lacks. */
export const findMissing = (text: string, encoding: string) =>
  Array.from(new Set(text)).find((sign) => !encodeText(sign, encoding))

function widen(bytes: Uint8Array<ArrayBuffer>) {
  const longer = new Uint8Array(bytes.length * 2)
  longer.set(bytes)
  return longer
}

const NEWER_CHINESE = 'gb18030'
/** How many codes of four bytes there are for letters up to U+FFFF, and where the others begin. */
const CODES_OF_FOUR = 39_420
const FIRST_RARE = 189_000

/** The codes of four bytes count on from 81 30 81 30. Their second and fourth byte only go from 30 to 39. */
const codeOfFour = (number: number) =>
  (((0x81 + Math.floor(number / 12_600)) << 24) |
    ((0x30 + (Math.floor(number / 1260) % 10)) << 16) |
    ((0x81 + (Math.floor(number / 10) % 126)) << 8) |
    (0x30 + (number % 10))) >>>
  0

/** The bytes of each character, by its code point. */
function readCodes(encoding: string): Uint32Array {
  const codes = new Uint32Array(0x10000)
  const decoder = new TextDecoder(encoding)
  const add = (code: number, bytes: number[]) => {
    const letter = decoder.decode(Uint8Array.from(bytes))
    if (letter.length === 1 && letter !== '\ufffd') codes[letter.charCodeAt(0)] ||= code
  }
  // The newer Chinese encoding writes "€" with two bytes, though browsers also read the byte 80 as one.
  for (let code = 1; code <= 0xff; code++) if (code !== 0x80 || encoding !== NEWER_CHINESE) add(code, [code])
  if (encoding !== 'gbk' && encoding !== NEWER_CHINESE) return codes
  for (let code = 0x8140; code <= 0xfefe; code++) add(code, [code >> 8, code & 0xff])
  if (encoding === 'gbk') return codes
  const all = new DataView(new ArrayBuffer(CODES_OF_FOUR * 4))
  for (let number = 0; number < CODES_OF_FOUR; number++) all.setUint32(number * 4, codeOfFour(number))
  for (const [number, letter] of [...decoder.decode(all)].entries()) {
    if (letter !== '\ufffd') codes[letter.charCodeAt(0)] ||= codeOfFour(number)
  }
  return codes
}

/** Begins with the byte order mark, by which `decodeText` has known the encoding. */
function encodeUtf16(text: string, isLittle: boolean): Uint8Array<ArrayBuffer> {
  const view = new DataView(new ArrayBuffer(text.length * 2 + 2))
  view.setUint16(0, 0xfeff, isLittle)
  for (let at = 0; at < text.length; at++) view.setUint16(at * 2 + 2, text.charCodeAt(at), isLittle)
  return new Uint8Array(view.buffer)
}

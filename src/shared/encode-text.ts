/** Texts from before Unicode. The browser can only read them, and what it reads tells how to write them. */
const encodings = new Map<string, Uint16Array>()

/** Nothing when a sign of the text does not exist in the encoding. */
export function encodeText(text: string, encoding: string): Uint8Array<ArrayBuffer> | undefined {
  if (encoding.startsWith('utf-16')) return encodeUtf16(text, encoding === 'utf-16le')
  const codes = encodings.get(encoding) ?? readCodes(encoding)
  encodings.set(encoding, codes)
  const bytes = new Uint8Array(text.length * 2)
  let length = 0
  for (let at = 0; at < text.length; at++) {
    const letter = text.charCodeAt(at)
    const code = codes[letter] ?? 0
    if (!code && letter) return undefined
    if (code > 0xff) bytes[length++] = code >> 8
    bytes[length++] = code & 0xff
  }
  return bytes.slice(0, length)
}

/** By letter, its one or two bytes. */
function readCodes(encoding: string): Uint16Array {
  const codes = new Uint16Array(0x10000)
  const decoder = new TextDecoder(encoding)
  const last = encoding === 'gb18030' ? 0xfefe : 0xff
  for (let code = 1; code <= last; code++) {
    // In two bytes, the first is never one that stands alone.
    if (code > 0xff && code < 0x8140) continue
    const letter = decoder.decode(Uint8Array.from(code > 0xff ? [code >> 8, code & 0xff] : [code]))
    if (letter.length === 1 && letter !== '\ufffd') codes[letter.charCodeAt(0)] ||= code
  }
  return codes
}

/** With the mark by which it was known. */
function encodeUtf16(text: string, isLittle: boolean): Uint8Array<ArrayBuffer> {
  const view = new DataView(new ArrayBuffer(text.length * 2 + 2))
  view.setUint16(0, 0xfeff, isLittle)
  for (let at = 0; at < text.length; at++) view.setUint16(at * 2 + 2, text.charCodeAt(at), isLittle)
  return new Uint8Array(view.buffer)
}

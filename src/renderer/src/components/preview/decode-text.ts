const UTF_16 = new Map([
  [0xfffe, 'utf-16le'],
  [0xfeff, 'utf-16be'],
])
/** Chinese texts from before Unicode: two bytes for each sign, both beyond those of English letters. */
const CHINESE = /^(?:[\t-\x7f]|[\xa1-\xf7][\xa1-\xfe])*$/

/** What is no UTF-8 can still be read, but would be destroyed if it were saved as such. */
export function decodeText(bytes: ArrayBuffer): { text: string; isReadOnly: boolean } {
  try {
    const text = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
    return { text, isReadOnly: text.includes('\0') }
  } catch {
    return { text: new TextDecoder(findEncoding(bytes)).decode(bytes), isReadOnly: true }
  }
}

function findEncoding(bytes: ArrayBuffer): string {
  const marked = bytes.byteLength > 1 && UTF_16.get(new DataView(bytes).getUint16(0))
  if (marked) return marked
  const letters = new TextDecoder('latin1').decode(bytes)
  // No text at all: signs that stand for nothing show it best.
  if (letters.includes('\0')) return 'utf-8'
  return CHINESE.test(letters) ? 'gb18030' : 'windows-1252'
}

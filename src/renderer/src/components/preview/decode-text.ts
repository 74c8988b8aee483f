import { encodeText } from './encode-text.ts'

const UTF_16 = new Map([
  [0xfffe, 'utf-16le'],
  [0xfeff, 'utf-16be'],
])
/** Chinese texts from before Unicode: two bytes for each sign, both beyond those of English letters. */
const CHINESE = /^(?:[\t-\x7f]|[\xa1-\xf7][\xa1-\xfe])*$/

/** It takes a moment to find out whether a text in another encoding can be written back. */
const LONGEST_ENCODED = 4 * 1024 * 1024

interface DecodedText {
  text: string
  isReadOnly: boolean
  /** Of what is no UTF-8, and has to be saved as it was. */
  encoding?: string
}

export function decodeText(bytes: ArrayBuffer): DecodedText {
  try {
    const text = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
    return { text, isReadOnly: text.includes('\0') }
  } catch {
    const encoding = findEncoding(bytes)
    const text = new TextDecoder(encoding).decode(bytes)
    const canBeSaved = encoding !== 'utf-8' && !text.includes('\0') && isEncodedAs(text, encoding, bytes)
    return canBeSaved ? { text, isReadOnly: false, encoding } : { text, isReadOnly: true }
  }
}

function isEncodedAs(text: string, encoding: string, bytes: ArrayBuffer): boolean {
  const encoded = bytes.byteLength <= LONGEST_ENCODED ? encodeText(text, encoding) : undefined
  const original = new Uint8Array(bytes)
  return encoded?.length === original.length && encoded.every((byte, at) => byte === original[at])
}

/**
 * A long text as it arrives; nothing when it is no UTF-8 or cannot be had in this way. Where the file still holds what
 * is `known` of it, this takes no new memory, which would hold up the page.
 */
export async function decodePieces(
  bytes: AsyncIterable<ArrayBuffer>,
  known: string,
): Promise<DecodedText | undefined> {
  const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })
  const pieces: string[] = []
  let same = 0
  const add = (piece: string) => {
    if (!pieces.length && known.startsWith(piece, same)) same += piece.length
    else pieces.push(piece)
  }
  try {
    for await (const piece of bytes) add(decoder.decode(piece, { stream: true }))
    add(decoder.decode())
  } catch {
    return undefined
  }
  const text = !pieces.length && same === known.length ? known : known.slice(0, same) + pieces.join('')
  return { text, isReadOnly: text.includes('\0') }
}

function findEncoding(bytes: ArrayBuffer): string {
  const marked = bytes.byteLength > 1 && UTF_16.get(new DataView(bytes).getUint16(0))
  if (marked) return marked
  const letters = new TextDecoder('latin1').decode(bytes)
  // No text at all: signs that stand for nothing show it best.
  if (letters.includes('\0')) return 'utf-8'
  return CHINESE.test(letters) ? 'gb18030' : 'windows-1252'
}

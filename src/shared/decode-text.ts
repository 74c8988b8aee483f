import { isChinese, isOfFour } from '../../resources/skills-shared/old-chinese.mjs'
import { encodeText } from './encode-text.ts'

const UTF_16 = new Map([
  [0xfffe, 'utf-16le'],
  [0xfeff, 'utf-16be'],
])
/**
 * A longer text in another encoding than UTF-8 can only be read: it would take too long to find out whether it can be
 * written back unchanged.
 */
const LONGEST_ENCODED = 4 * 1024 * 1024

interface DecodedText {
  text: string
  isReadOnly: boolean
  /** Set when the text is not UTF-8, and has to be saved in this encoding again. */
  encoding?: string
}

/** Undefined when the bytes are no text at all. */
export function decodeText(bytes: ArrayBuffer): DecodedText | undefined {
  try {
    const text = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
    return { text, isReadOnly: text.includes('\0') }
  } catch {
    const old = decodeOldText(new Uint8Array(bytes))
    if (!old) return undefined
    const { text, encoding } = old
    const canBeSaved = !text.includes('\0') && isEncodedAs(text, encoding, bytes)
    return canBeSaved ? { text, isReadOnly: false, encoding } : { text, isReadOnly: true }
  }
}

/** For bytes that are not UTF-8; undefined when they are no text at all. */
export function decodeOldText(bytes: Uint8Array): { text: string; encoding: string } | undefined {
  const encoding = findEncoding(bytes)
  return encoding ? { text: new TextDecoder(encoding).decode(bytes), encoding } : undefined
}

function isEncodedAs(text: string, encoding: string, bytes: ArrayBuffer): boolean {
  const encoded = bytes.byteLength <= LONGEST_ENCODED ? encodeText(text, encoding) : undefined
  const original = new Uint8Array(bytes)
  return encoded?.length === original.length && encoded.every((byte, at) => byte === original[at])
}

/**
 * Decodes a long text while it arrives; undefined when it is not UTF-8 or its pieces cannot be read. As far as the file
 * still begins like `known`, no new memory is taken, which would hold up the page.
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

function findEncoding(bytes: Uint8Array): string | undefined {
  const marked = UTF_16.get(((bytes[0] ?? 0) << 8) | (bytes[1] ?? 0))
  if (marked) return marked
  if (bytes.includes(0)) return undefined
  if (!isChinese(bytes)) return 'windows-1252'
  return usesNewerSigns(bytes) ? 'gb18030' : 'gbk'
}

/** The newer Chinese encoding has signs of four bytes, and two for "€", for which the older one has the byte 80. */
function usesNewerSigns(bytes: Uint8Array): boolean {
  for (let at = 0; at < bytes.length; at++) {
    const first = bytes[at] ?? 0
    if (first <= 0x80) continue
    if (isOfFour(bytes, at) || (first === 0xa2 && bytes[at + 1] === 0xe3)) return true
    at++
  }
  return false
}

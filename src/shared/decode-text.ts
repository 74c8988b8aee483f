import { encodeText } from './encode-text.ts'

const UTF_16 = new Map([
  [0xfffe, 'utf-16le'],
  [0xfeff, 'utf-16be'],
])
/** It takes a moment to find out whether a text in another encoding can be written back. */
const LONGEST_ENCODED = 4 * 1024 * 1024

interface DecodedText {
  text: string
  isReadOnly: boolean
  /** Of what is no UTF-8, and has to be saved as it was. */
  encoding?: string
}

/** Nothing for what is no text at all. */
export function decodeText(bytes: ArrayBuffer): DecodedText | undefined {
  try {
    const text = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
    return { text, isReadOnly: text.includes('\0') }
  } catch {
    const encoding = findEncoding(new Uint8Array(bytes))
    if (!encoding) return undefined
    const text = new TextDecoder(encoding).decode(bytes)
    const canBeSaved = !text.includes('\0') && isEncodedAs(text, encoding, bytes)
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

function findEncoding(bytes: Uint8Array): string | undefined {
  const marked = UTF_16.get(((bytes[0] ?? 0) << 8) | (bytes[1] ?? 0))
  if (marked) return marked
  if (bytes.includes(0)) return undefined
  return isChinese(bytes) ? 'gb18030' : 'windows-1252'
}

/**
 * Chinese texts from before Unicode have two bytes for each sign, of which the second may be a letter. So may be what
 * follows an umlaut, but then hardly any pair is one of the usual signs.
 */
function isChinese(bytes: Uint8Array): boolean {
  let usual = 0
  let rare = 0
  for (let at = 0; at < bytes.length; at++) {
    const first = bytes[at] ?? 0
    if (first < 0x80) continue
    const second = bytes[++at] ?? 0
    if (first === 0x80 || first === 0xff || second < 0x40 || second === 0x7f || second === 0xff) return false
    if (first > 0xa0 && first < 0xd8 && second > 0xa0) usual++
    else rare++
  }
  return usual > rare
}

import { isUtf8 } from 'node:buffer'

/** Pictures, fonts and packed files have one byte in ten that no text has. */
const MOST_UNUSUAL = 0.02

/**
 * What these bytes say to whoever takes them for a text: shells and agents pass over a byte that does not belong there, so
 * that one alone must not hide the rest. Nothing for what is no text, unless it `isRead` as one all the same. Two readings
 * when the file begins like one of Windows, which others read another way.
 */
export function readTexts(bytes: Buffer, isRead: boolean): string[] {
  if (isUtf8(bytes) && !bytes.includes(0)) return [bytes.toString('utf8')]
  const isWide = bytes[0] === 0xff && bytes[1] === 0xfe
  if (!isRead && !isWide && countUnusual(bytes) > bytes.length * MOST_UNUSUAL) return []
  const plain = bytes.toString('utf8').replaceAll('\0', '')
  if (!isWide) return [plain]
  const wide = bytes.toString('utf16le').slice(1)
  return plain.replace(/^\ufffd+/, '') === wide ? [wide] : [wide, plain]
}

function countUnusual(bytes: Buffer): number {
  let count = 0
  for (const byte of bytes) if (byte < 7 || (byte > 13 && byte < 27)) count += 1
  return count
}

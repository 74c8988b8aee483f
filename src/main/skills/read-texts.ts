import { isUtf8 } from 'node:buffer'

/**
 * The share of unusual bytes up to which a file counts as a text. In pictures, fonts and packed files it is about a tenth.
 */
const MOST_UNUSUAL = 0.02

/**
 * Reads the bytes as a program would that takes them for a text. Shells and agents pass over a byte that does not belong
 * there, so one such byte must not hide the rest. Answers nothing for what is no text, unless it `isRead` as one all the
 * same, and two readings when the file begins with the mark of UTF-16, which not every program heeds.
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

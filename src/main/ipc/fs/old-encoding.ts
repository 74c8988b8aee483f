/** Texts from before Unicode, which agents read and change as they do all others. */
import { isUtf8 } from 'node:buffer'
import { decodeOldText } from '#shared/decode-text.ts'
import { encodeText, findMissing } from '#shared/encode-text.ts'
import { countSameLines } from './keep-unreadable.ts'

export interface OldText {
  text: string
  /** Missing for UTF-8, and where it cannot be told. */
  encoding?: string | undefined
}

export function readOldText(bytes: Buffer): OldText {
  const text = bytes.toString()
  if (isUtf8(bytes) || text.includes('\0')) return { text }
  const old = decodeOldText(bytes)
  // Any bytes can be read as windows-1252, also a UTF-8 text with one broken character, which stays UTF-8.
  const isBroken = old?.encoding === 'windows-1252' && /[^\0-\x7f\ufffd]/.test(text)
  return old && !isBroken ? old : { text }
}

/** Lines that are not changed keep their bytes, whatever these are. */
export function writeOldText(text: string, encoding: string, old: Buffer): Buffer {
  if (encoding.startsWith('utf-16')) return encode(text, encoding)
  const lines = text.split('\n')
  const oldBytes = old.toString('latin1').split('\n')
  const oldLines = new TextDecoder(encoding).decode(old).split('\n')
  const { before, behind } = countSameLines(lines, oldLines)
  const changed = lines.slice(before, lines.length - behind)
  return Buffer.from(
    [
      ...oldBytes.slice(0, before),
      ...(changed.length ? [encode(changed.join('\n'), encoding).toString('latin1')] : []),
      ...oldBytes.slice(oldBytes.length - behind),
    ].join('\n'),
    'latin1',
  )
}

function encode(text: string, encoding: string): Buffer {
  const bytes = encodeText(text, encoding)
  if (bytes) return Buffer.from(bytes)
  throw new Error(
    `This file is no UTF-8 but ${encoding}, which has no "${findMissing(text, encoding)}". Leave that out, or convert the file first.`,
  )
}

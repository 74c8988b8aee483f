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

/**
 * An accented letter of windows-1252 before quotes, dashes or dots, as in "é »", "ß“" and "É…", is a letter of UTF-8 by chance.
 * Not looked for are accented letters with which frequent letters and signs begin in UTF-8, such as "à", "λ" and "–".
 */
const BY_CHANCE =
  /(?:[\xc6-\xc9\xcb-\xcd\xd2-\xd6\xd8-\xdf]|[\xe0\xe1\xe3-\xef][\x85\x91-\x97\xa0\xab\xbb])[\x85\x91-\x97\xa0\xab\xbb]/g

const withoutChance = (bytes: Buffer) =>
  Buffer.from(bytes.toString('latin1').replace(BY_CHANCE, ' '), 'latin1').toString()

/** Whether a text has a whole letter of UTF-8 beyond ASCII. */
const hasLetter = (text: string) => /[^\0-\x7f\ufffd]/.test(text)

export function readOldText(bytes: Buffer): OldText {
  const text = bytes.toString()
  if (isUtf8(bytes) || text.includes('\0')) return { text }
  const old = decodeOldText(bytes)
  // Any bytes can be read as windows-1252, also a UTF-8 text with one broken character, which stays UTF-8.
  const isBroken = old?.encoding === 'windows-1252' && hasLetter(text) && hasLetter(withoutChance(bytes))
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

/**
 * A file in another encoding reads as a text with U+FFFD wherever its bytes are no UTF-8. Whoever changes one
 * line of such a text and writes it back means to keep the rest, so these places get their old bytes again.
 */
import { isUtf8 } from 'node:buffer'

/** One character of UTF-8, or many of ASCII. A stored U+FFFD is left out, since it reads like the unreadable. */
const READABLE = new RegExp(
  [
    '[\\x00-\\x7f]+',
    '[\\xc2-\\xdf][\\x80-\\xbf]',
    '\\xe0[\\xa0-\\xbf][\\x80-\\xbf]',
    '\\xed[\\x80-\\x9f][\\x80-\\xbf]',
    '(?!\\xef\\xbf\\xbd)[\\xe1-\\xec\\xee\\xef][\\x80-\\xbf]{2}',
    '\\xf0[\\x90-\\xbf][\\x80-\\xbf]{2}',
    '[\\xf1-\\xf3][\\x80-\\xbf]{3}',
    '\\xf4[\\x80-\\x8f][\\x80-\\xbf]{2}',
  ].join('|'),
)
const GAP = /\ufffd+/

/** Fails when it cannot tell which bytes belong to a place. */
export function keepUnreadable(text: string, old: Buffer): Buffer {
  if (!GAP.test(text) || isUtf8(old)) return Buffer.from(text)
  const pieces = text.split(GAP)
  const oldPieces = old.toString().split(GAP)
  const oldGaps = old.toString('latin1').split(READABLE).filter(Boolean)

  // With as many gaps as before, they are the same ones. With more or fewer, those before the first change and
  // those after the last one can still be told.
  const shift = oldPieces.length - pieces.length
  const firstChange = pieces.findIndex((piece, index) => piece !== oldPieces[index])
  const lastChange = pieces.findLastIndex((piece, index) => piece !== oldPieces[index + shift])
  if (shift && firstChange >= 0 && firstChange < lastChange) {
    throw new Error('This file is not UTF-8, and the change would lose characters of it that cannot be read.')
  }
  const isBeforeChange = (index: number) => firstChange < 0 || index < firstChange
  return Buffer.concat(
    pieces.flatMap((piece, index) => {
      const gap = index < pieces.length - 1 && oldGaps[isBeforeChange(index) ? index : index + shift]
      return [Buffer.from(piece), Buffer.from(gap || '', 'latin1')]
    }),
  )
}

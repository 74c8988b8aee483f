/**
 * A file in another encoding reads as a text with U+FFFD wherever its bytes are no UTF-8. Whoever changes some
 * lines of such a text and writes it back means to keep the rest, so these places get their old bytes again.
 */
import { isUtf8 } from 'node:buffer'

/**
 * Answers `text` as bytes, with the bytes of `old` in its unreadable places. Fails when it cannot tell which of them belong
 * to a place.
 */
export function keepUnreadable(text: string, old: Buffer): Buffer {
  if (isUtf8(old)) return Buffer.from(text)
  const lines = text.split('\n')
  const oldLines = old.toString().split('\n')
  const oldBytes = old.toString('latin1').split('\n')

  const { before, behind } = countSameLines(lines, oldLines)
  const bytes = oldBytes.slice(0, before)
  const changed = lines.slice(before, lines.length - behind)
  if (changed.length) {
    const replaced = oldBytes.slice(before, oldBytes.length - behind)
    bytes.push(fillIn(changed.join('\n'), Buffer.from(replaced.join('\n'), 'latin1')))
  } else {
    // Lines were removed and none changed. When the lines before them read the same, it is open which of these were removed,
    // and that matters when their bytes differ.
    const removed = oldLines.length - lines.length
    for (let line = before - 1; line >= 0 && lines[line] === oldLines[line + removed]; line--) {
      if (oldBytes[line] !== oldBytes[line + removed]) throw cannotTell()
    }
  }
  return Buffer.from(bytes.concat(oldBytes.slice(oldBytes.length - behind)).join('\n'), 'latin1')
}

/** How many lines are the same before the first changed one and behind the last. */
export function countSameLines(lines: string[], oldLines: string[]) {
  const shorter = Math.min(lines.length, oldLines.length)
  let before = 0
  while (before < shorter && lines[before] === oldLines[before]) before++
  let behind = 0
  while (before + behind < shorter && lines.at(-1 - behind) === oldLines.at(-1 - behind)) behind++
  return { before, behind }
}

const UNREADABLE = /\ufffd+/g

/** The bytes of a text, one character for each, with those of the old one in its unreadable places. */
function fillIn(text: string, old: Buffer): string {
  const oldText = old.toString()
  const places = text.match(UNREADABLE)
  if (places && places.join() !== oldText.match(UNREADABLE)?.join()) throw cannotTell()

  let end = 0
  const unreadable = oldText.split(UNREADABLE).map((piece, index) => {
    const start = index && !piece ? old.length : old.indexOf(piece, end)
    const bytes = old.subarray(end, start)
    end = start + Buffer.byteLength(piece)
    return bytes
  })
  const filled = text
    .split(UNREADABLE)
    .flatMap((piece, index) => [...(index ? [unreadable[index] as Buffer] : []), Buffer.from(piece)])
  return Buffer.concat(filled).toString('latin1')
}

function cannotTell(): Error {
  return new Error('This file is not UTF-8, and the change would lose characters of it that cannot be read.')
}

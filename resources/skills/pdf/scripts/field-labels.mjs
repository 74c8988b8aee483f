/** What is printed beside a field: many forms call their fields "Text3". */
import { readPieces } from './shared/pdf-text.mjs'

/** Blanks between the words of one label are smaller than this, in heights of its letters. */
const LARGEST_GAP = 1.2

/** `readLabel(page, box, isTick)`: the page counts from 0, `box` is `{ x, y, width, height }`; ticks are explained at their right. */
export function createLabelReader(pdf) {
  const pages = new Map()
  const piecesOf = (index) => {
    if (!pages.has(index)) {
      const pieces = readPieces(pdf, pdf.pages[index]).map(({ text, matrix, end }) => ({
        text,
        size: Math.hypot(matrix[2], matrix[3]) || 10,
        x: matrix[4],
        y: matrix[5],
        end: end[4],
      }))
      pages.set(
        index,
        pieces.toSorted((one, other) => one.x - other.x),
      )
    }
    return pages.get(index)
  }
  return (index, { x, y, width, height }, isTick) => {
    if (!pdf.pages[index]) return ''
    const pieces = piecesOf(index)
    const line = pieces.filter((piece) => piece.y > y - 3 && piece.y < y + height)
    const left = takeNear(line.filter((piece) => piece.end <= x + 3).toReversed(), x, true)
    const right = takeNear(
      line.filter((piece) => piece.x >= x + width - 3),
      x + width,
    )
    const rows = pieces.filter(
      (piece) => piece.y >= y + height && piece.y < y + height + 16 && piece.end > x && piece.x < x + width,
    )
    const above = takeNear(rows, rows[0]?.x)
    const found = isTick ? right || left : left || above || right
    return found.replace(/[\s._]+$/, '').trim()
  }
}

/** The words beside a field, up to a gap behind which something else begins. */
function takeNear(pieces, edge, isLeft = false) {
  let [text, last] = ['', edge]
  for (const piece of pieces) {
    const gap = isLeft ? last - piece.end : piece.x - last
    // The first word may stand further away, as in a table.
    if (gap > piece.size * (text ? LARGEST_GAP : 12)) break
    const blank = text && gap > piece.size * 0.16 ? ' ' : ''
    text = isLeft ? piece.text + blank + text : text + blank + piece.text
    last = isLeft ? piece.x : piece.end
  }
  return text
}

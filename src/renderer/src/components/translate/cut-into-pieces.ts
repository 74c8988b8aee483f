/**
 * The length of the pieces in which a long text is shown. A browser lays a whole text out anew when a letter is added, which
 * takes long with fifty pages.
 */
const PIECE_LENGTH = 2000

/** Each piece ends with a line, and none but the last changes while the text grows. */
export function cutIntoPieces(text: string): string[] {
  const pieces: string[] = []
  let start = 0
  while (text.length - start > PIECE_LENGTH) {
    const end = findLineStart(text, start + PIECE_LENGTH)
    if (end < 0) break
    pieces.push(text.slice(start, end))
    start = end
  }
  return [...pieces, text.slice(start)]
}

/** Finds the next line that is not empty: an empty one at the end of a piece would not be seen. */
function findLineStart(text: string, from: number): number {
  for (let end = text.indexOf('\n', from); end >= 0; end = text.indexOf('\n', end + 1)) {
    const next = text[end + 1]
    if (next !== undefined && next !== '\n') return end + 1
  }
  return -1
}

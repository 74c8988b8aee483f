/** Platforms refuse texts that are too long, or cut them. They are sent in several messages, parted where a line ends. */

type Measure = (text: string) => number

export const countLetters: Measure = (text) => text.length
export const countBytes: Measure = (text) => Buffer.byteLength(text)

/** As many messages as it takes; none of them is blank, which platforms refuse too. */
export function splitText(text: string, most: number, measure: Measure = countLetters): string[] {
  const pieces: string[] = []
  for (let rest = text; rest; ) {
    const [piece, following] = cutText(rest, most, measure)
    if (piece.trim()) pieces.push(piece)
    rest = following
  }
  return pieces
}

/** What fits, and what is left. The line end or blank between them belongs to neither. */
export function cutText(text: string, most: number, measure: Measure = countLetters): [string, string] {
  if (measure(text) <= most) return [text, '']
  let fits = 1
  for (let tooLong = text.length; tooLong - fits > 1; ) {
    const middle = (fits + tooLong) >> 1
    if (measure(text.slice(0, middle)) <= most) fits = middle
    else tooLong = middle
  }
  const start = text.slice(0, fits + 1)
  // A first line that is far shorter than a message is no place to part a text in which a very long one follows.
  for (const mark of ['\n', ' ']) {
    const at = start.lastIndexOf(mark)
    if (at > fits / 4) return [text.slice(0, at), text.slice(at + 1)]
  }
  // A letter of two halves stays whole.
  const end = fits > 1 && /[\uD800-\uDBFF]/.test(text[fits - 1] ?? '') ? fits - 1 : fits
  return [text.slice(0, end), text.slice(end)]
}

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

export function splitMarkdown(text: string, most: number, measure?: Measure): string[] {
  const pieces: string[] = []
  for (let rest = text; rest; ) {
    const [piece, following] = cutMarkdown(rest, most, measure)
    if (piece.trim()) pieces.push(piece)
    rest = following
  }
  return pieces
}

/**
 * For platforms that draw Markdown: code that goes on in the next message ends in the one before it and begins anew there.
 * Else it would be read as Markdown, and lose its signs.
 */
export function cutMarkdown(text: string, most: number, measure?: Measure): [string, string] {
  const [piece, rest] = cutText(text, most - LONGEST_FENCE.length, measure)
  const fence = findOpenCode(piece)
  return fence ? [`${piece}\n${fence.marks}`, rest && `${fence.line}\n${rest}`] : [piece, rest]
}

const LONGEST_FENCE = '\n``````'
/**
 * The line that begins a code block, with at most 20 letters of its language: the line is repeated in the next message,
 * where a longer one would take the room of the code.
 */
const FENCE = /^ {0,3}(`{3,6}|~{3,6})([^`\s]{0,20})/

/** The line with which code has begun that does not end here, and the marks that end it. */
function findOpenCode(text: string): { line: string; marks: string } | undefined {
  let open: { line: string; marks: string } | undefined
  for (const line of text.split('\n')) {
    const [, marks = '', language = ''] = FENCE.exec(line) ?? []
    if (!marks) continue
    if (!open) open = { line: marks + language, marks }
    else if (marks.startsWith(open.marks) && !language) open = undefined
  }
  return open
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

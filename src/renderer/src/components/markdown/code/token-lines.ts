/** What the highlighter's worker and the page tell each other. */

/** The kinds of coloured text. Each is known by its number, counted from 1; 0 is text without a colour of its own. */
export const TOKEN_KINDS = [
  'comment',
  'keyword',
  'string',
  'number',
  'function',
  'type',
  'punctuation',
] as const

/** A line's pieces: the length of each, followed by its kind. */
export type TokenLine = number[]

/** Code is coloured and drawn in parts of so many lines, so that a long file never holds up the page. */
export const LINES_PER_PART = 50

export interface HighlightRequest {
  text: string
  /** As `normalizeLanguage` gives it. */
  language: string
}

export interface HighlightedPart {
  /** Counted from 0. */
  part: number
  lines: TokenLine[]
}

/** Each part ends with the line break that follows it, so that joined they are the text. */
export function splitParts(text: string): string[] {
  const parts: string[] = []
  let start = 0
  let end = -1
  for (let line = 1; ; line++) {
    end = text.indexOf('\n', end + 1)
    if (end < 0) break
    if (line % LINES_PER_PART) continue
    parts.push(text.slice(start, end + 1))
    start = end + 1
  }
  if (start < text.length || !parts.length) parts.push(text.slice(start))
  return parts
}

export interface CodePiece {
  /** Where it begins in the text. */
  at: number
  text: string
  kind?: (typeof TOKEN_KINDS)[number] | undefined
}

/** Cuts code at its colours; joined, the pieces are the text. */
export function cutPieces(text: string, lines: TokenLine[]): CodePiece[] {
  const pieces: CodePiece[] = []
  let at = 0
  const cut = (end: number, kind?: number) => {
    if (end > at) pieces.push({ at, text: text.slice(at, end), kind: TOKEN_KINDS[(kind ?? 0) - 1] })
    at = end
  }
  for (const line of lines) {
    for (let index = 0; index < line.length; index += 2) cut(at + (line[index] ?? 0), line[index + 1])
    // The break is no part of a line: one character, or two in files from Windows.
    cut(text.indexOf('\n', at) + 1 || text.length)
  }
  cut(text.length)
  return pieces
}

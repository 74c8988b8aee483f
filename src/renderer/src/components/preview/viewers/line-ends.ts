/**
 * Editors and fields know line feeds only, and no byte-order mark. Here an edited text gets back the line ends and the mark
 * of its file.
 */
import type { Text } from '@codemirror/state'
import { type FileText, laterText } from '../file-text.ts'

/** The returned function takes the edited states of `text`, one after the other, and gives them its line ends. */
export function followEdits(text: string): (edited: Text) => FileText {
  const mark = text.startsWith(MARK) ? MARK : ''
  const end = findLineEnd(text)
  if (!OTHER_ENDS[end]?.test(text)) {
    return (edited) => laterText(edited.length, () => writePieces(edited, mark, end))
  }
  let latest = text
  return (edited) => {
    latest = keepLineEnds(latest, edited.toString(), end)
    return latest
  }
}

/** For a plain field, which gives its whole text at once: answers `edited` with the line ends of `text`. */
export const asInFile = (text: string, edited: string) => keepLineEnds(text, edited, findLineEnd(text))

const findLineEnd = (text: string) => /\r\n?|\n/.exec(text)?.[0] ?? '\n'

/** By the line end of a text's first line, what finds lines that end in another way. */
const OTHER_ENDS: Record<string, RegExp> = {
  '\n': /\r/,
  '\r': /\n/,
  '\r\n': /\r(?!\n)|(?<!\r)\n/,
}

const PIECE_LINES = 5000

function* writePieces(text: Text, mark: string, end: string): Generator<string> {
  for (let line = 1; line <= text.lines; line += PIECE_LINES) {
    const lines = text.iterLines(line, Math.min(line + PIECE_LINES, text.lines + 1))
    yield (line > 1 ? end : mark) + [...lines].join(end)
  }
}

/** Lines that were there keep their ends, new ones take that of the first line, or `newEnd` when there is none left. */
function keepLineEnds(before: string, edited: string, newEnd: string): string {
  const mark = before.startsWith(MARK) ? MARK : ''
  const old = before.slice(mark.length).split(/(\r\n?|\n)/)
  const lines = edited.split('\n')
  const oldCount = (old.length + 1) / 2
  const most = Math.min(oldCount, lines.length)
  let same = 0
  while (same < most && old[same * 2] === lines[same]) same++
  let sameAtEnd = 0
  while (sameAtEnd < most - same && old.at(-1 - sameAtEnd * 2) === lines.at(-1 - sameAtEnd)) sameAtEnd++

  const moved = oldCount - lines.length
  let last = ''
  return (
    mark +
    lines
      .map((line, index) => {
        if (index === lines.length - 1) return line
        const place =
          index >= lines.length - sameAtEnd ? index + moved : index < oldCount - sameAtEnd ? index : 0
        const end = old[place * 2 + 1] ?? old[1] ?? newEnd
        // With nothing between them, a return and a line feed would be the end of one line.
        const isJoined = last === '\r' && !line && end === '\n'
        last = end
        return line + (isJoined ? '\r\n' : end)
      })
      .join('')
  )
}

export const withoutMark = (text: string) => (text.startsWith(MARK) ? text.slice(1) : text)

/** The text as the editor holds it, with line feeds only and no byte-order mark. */
export const asEdited = (text: FileText) => withoutMark(String(text)).replace(/\r\n?/g, '\n')

const MARK = '\ufeff'

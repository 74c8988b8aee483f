/** The text that a change of a file has replaced, for the conversation to keep beside the call. */
import type { ReplacedLines, ReplacedText } from '../../base/api/messages.ts'
import { findChangedLines } from '../../base/changed-lines.ts'

/** In characters: some hundred lines. */
const LONGEST_KEPT = 8000

export function describeReplaced(before: string, after: string): ReplacedText {
  // Models write line feeds and no byte-order mark. The file keeps its own, so these count as unchanged.
  const plain = after.startsWith('\ufeff') ? before : before.replace(/^\ufeff/, '')
  const old = withLineEnds(after.includes('\r') ? plain : plain.replaceAll('\r\n', '\n'))
  const current = withLineEnds(after)
  const changes: ReplacedLines[] = []
  let room = LONGEST_KEPT
  let missingLines = 0
  let [line, at] = [0, 0]
  for (const { oldFrom, removed, from, added } of findChangedLines(old, current)) {
    while (line < from) at += current[line++]?.length ?? 0
    const lines = old.slice(oldFrom, oldFrom + removed)
    const kept = takeLines(lines, room)
    const text = kept.join('')
    room -= text.length
    missingLines += lines.length - kept.length
    changes.push({ at, length: current.slice(from, from + added).join('').length, text })
  }
  return missingLines ? { changes, missingLines } : { changes }
}

/** The lines of a text, each with its line feed: joined, they are that text again. */
const withLineEnds = (text: string) => text.match(/[^\n]*\n|[^\n]+$/g) ?? []

function takeLines(lines: string[], room: number): string[] {
  let length = 0
  const next = lines.findIndex((line) => {
    length += line.length
    return length > room
  })
  return next < 0 ? lines : lines.slice(0, next)
}

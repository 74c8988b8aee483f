/** What a new text takes the place of, for the conversation to keep beside it. */
import type { ReplacedText } from '../../base/api/messages.ts'
import { findSameEnds } from '../../base/ipc/text-change.ts'

/** Some hundred lines. */
const LONGEST_KEPT = 8000

export function describeReplaced(before: string, after: string): ReplacedText {
  // Models write line feeds, whatever ended the lines before.
  const old = after.includes('\r') ? before : before.replaceAll('\r\n', '\n')
  const same = findSameEnds(old, after)
  // Only whole lines, as they are shown.
  const start = after.slice(0, same.start).lastIndexOf('\n') + 1
  const isWhole = [old, after].every((text) => /^$|\n$/.test(text.slice(0, text.length - same.end).slice(-1)))
  const lineEnd = after.indexOf('\n', after.length - same.end)
  const end = isWhole ? same.end : lineEnd < 0 ? 0 : after.length - lineEnd - 1
  const text = old.slice(start, old.length - end)
  if (text.length <= LONGEST_KEPT) return { start, end, text }
  const kept = text.slice(0, text.lastIndexOf('\n', LONGEST_KEPT - 1) + 1 || LONGEST_KEPT)
  const missingLines = text.slice(kept.length).replace(/\n$/, '').split('\n').length
  return { start, end, text: kept, missingLines }
}

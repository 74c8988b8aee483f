/**
 * Replaces exact texts in a file's content and leaves everything else of it as it was. Models write line feeds,
 * whatever ends the lines of the file; so unless an edit names carriage returns itself, both mean the same.
 */
import { findSameEnds } from '../../base/ipc/text-change.ts'

export interface ExactEdit {
  oldText: string
  newText: string
  /** Every occurrence, not just the first. */
  isEverywhere: boolean
}

/** A few edits can each double a text. No editor opens what comes of it, and building it holds up the whole window. */
const LONGEST_TEXT = 10_000_000

/** Undefined when the old text does not occur. An empty one stands for the beginning of the content. */
export function applyEdit(content: string, edit: ExactEdit): string | undefined {
  const { oldText, newText, isEverywhere } = edit
  const added = newText.length - oldText.length
  if (isEverywhere && added > 0 && content.length + added * countOf(oldText, content) > LONGEST_TEXT)
    throw new Error('The file would become too large: more than 10 million letters.')
  if (content.includes('\r\n') && !/\r/.test(oldText + newText)) return replaceLines(content, edit)
  if (!oldText) return content.replace(BEGINNING, (mark) => mark + newText)
  if (!content.includes(oldText)) return undefined
  // The new text is given as a function, since "$&" and its like would mean something in a text.
  return isEverywhere ? content.replaceAll(oldText, () => newText) : content.replace(oldText, () => newText)
}

function countOf(text: string, content: string): number {
  let count = 0
  for (let at = content.indexOf(text); text && at >= 0; at = content.indexOf(text, at + text.length)) count++
  return count
}

/** A byte-order mark is no part of the text, and stays in front of it. */
const BEGINNING = /^\ufeff?/

/** A whole new text for a file. Unless it has its own, the byte-order mark and the line ends stay what they are. */
export function rewriteText(content: string, newText: string): string {
  // Models write the byte-order mark as the six letters "\ufeff".
  const text = newText.replace(/^\\ufeff/i, '\ufeff')
  const isUnmarked = content.startsWith('\ufeff') && !text.startsWith('\ufeff')
  // No script starts whose first line ends with "\r\n", and whoever writes it anew may be mending that.
  const oldText = /^#!|\r/.test(text) ? content : content.replaceAll('\r\n', '\n')
  const edit = { oldText, newText: isUnmarked ? `\ufeff${text}` : text, isEverywhere: false }
  return applyEdit(content, edit) ?? edit.newText
}

/** The numbers of the first lines where the old text occurs, since an edit may have meant another one than the first. */
export function findLines(content: string, oldText: string, most: number): number[] {
  if (!oldText) return []
  const plain = oldText.includes('\r') ? content : content.replaceAll('\r\n', '\n')
  const lines: number[] = []
  let [line, from] = [1, 0]
  for (
    let at = plain.indexOf(oldText);
    at >= 0 && lines.length < most;
    at = plain.indexOf(oldText, at + oldText.length)
  ) {
    line += plain.slice(from, at).split('\n').length - 1
    from = at
    lines.push(line)
  }
  return lines
}

/** For a text that does not occur: which line was probably meant, in a sentence, or nothing. */
export function describeLikely(content: string, oldText: string): string {
  const lines = content.split(/\r?\n/)
  const given = oldText.split('\n').filter((line) => reduce(line).length > 3)
  const wrong = given.find((line) => !content.includes(line.trim())) ?? given[0]
  const at = wrong === undefined ? -1 : lines.findIndex((line) => reduce(line).includes(reduce(wrong)))
  const found = lines[at]?.trim().slice(0, 200).toWellFormed()
  return found ? `. Most like it is line ${at + 1}: \`${found}\`` : ''
}

/** Leaves only letters and digits, to compare lines without blanks and punctuation. */
const reduce = (text: string) => text.replace(/[^\p{L}\p{N}]+/gu, '').toLowerCase()

/** Replaces text in a content where some or all lines end with "\r\n". */
function replaceLines(content: string, { oldText, newText, isEverywhere }: ExactEdit): string | undefined {
  const withEnds = (text: string, place: number) => text.replaceAll('\n', findLineEnd(content, place))
  if (!oldText) return content.replace(BEGINNING, (mark) => mark + withEnds(newText, 0))

  // An edit names the lines around its change too, and these keep the ends that they have.
  const { start, end: same } = findSameEnds(oldText, newText)
  const added = newText.slice(start, newText.length - same)
  const plain = content.replaceAll('\r\n', '\n')
  const pieces: string[] = []
  let [end, plainEnd] = [0, 0]
  let found = plain.indexOf(oldText)
  while (found >= 0) {
    const place = skip(content, end, found + start - plainEnd)
    pieces.push(content.slice(end, place), withEnds(added, place))
    end = skip(content, place, oldText.length - same - start)
    plainEnd = found + oldText.length - same
    found = isEverywhere ? plain.indexOf(oldText, found + oldText.length) : -1
  }
  return pieces.length ? pieces.join('') + content.slice(end) : undefined
}

/** The place `count` characters after `from`, where "\r\n" counts as one character. */
function skip(content: string, from: number, count: number): number {
  let place = from
  for (let left = count; left > 0; left--) place += content.startsWith('\r\n', place) ? 2 : 1
  return place
}

/** The end of the line at this place, or of the one before when it is the last. */
function findLineEnd(content: string, place: number): string {
  const next = content.indexOf('\n', place)
  const end = next < 0 ? content.lastIndexOf('\n') : next
  return content[end - 1] === '\r' ? '\r\n' : '\n'
}

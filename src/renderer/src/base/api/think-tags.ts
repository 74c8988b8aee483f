/**
 * Some models write their reasoning into the answer, between think tags. Others write about such tags, so a tag counts
 * only where a thought can begin or end: an opening one at the very beginning of an answer, a closing one behind it.
 */

export interface ThinkSegment {
  type: 'text' | 'think'
  content: string
  /** Of thinking only: whether a closing tag has ended it. */
  closed?: boolean
}

export const OPENING = /^\s*<\s*think\s*>/i
const CLOSING = /^\s*<\s*\/\s*think\s*>/i
/** Fenced and quoted code, where a tag is only named, or a tag. */
const CODE_OR_TAG = /^ {0,3}(`{3,}|~{3,})[\s\S]*?^ {0,3}\1|`[^`\n]+`|<\s*(\/?)\s*think\s*>/gim

/** The thoughts that begin an answer, and what it says after them; blank parts are left out. */
export function parseThinkTags(text: string): ThinkSegment[] {
  const segments: ThinkSegment[] = []
  let rest = text
  for (let opening = OPENING.exec(rest); opening; opening = OPENING.exec(rest)) {
    const thought = rest.slice(opening[0].length)
    const end = findTags(thought).find(({ isClosing }) => isClosing)
    const content = stripThinkTagMarkers(thought.slice(0, end?.start))
    segments.push({ type: 'think', content, closed: end !== undefined })
    rest = end ? thought.slice(end.end) : ''
  }
  if (rest.trim() || !segments.length) segments.push({ type: 'text', content: rest })
  return segments
}

/** What an answer says, also while its thought has not ended yet. */
export function stripThinkTags(text: string): string {
  const last = parseThinkTags(text).at(-1)
  return last?.type === 'text' ? last.content.trim() : ''
}

/** Takes the think tags out of a thought, but for those in code. */
export function stripThinkTagMarkers(thought: string): string {
  let kept = ''
  let at = 0
  for (const { start, end } of findTags(thought)) {
    kept += thought.slice(at, start)
    at = end
  }
  return kept + thought.slice(at)
}

/** When the thought came in a field of its own, its closing tag may still stand in the answer. */
export const stripClosingTag = (text: string): string => text.replace(CLOSING, '')

const findTags = (thought: string) =>
  [...thought.matchAll(CODE_OR_TAG)].flatMap(({ index, 0: tag, 2: slash }) =>
    slash === undefined ? [] : { start: index, end: index + tag.length, isClosing: slash === '/' },
  )

const CLOSING_TAG = /<\s*\/\s*think\s*>/i

/** Most answers have no closing tag, and are not searched again with each piece. */
const mayEnd = (text: string, piece: string) => /[>`\n]/.test(piece) && CLOSING_TAG.test(text)

interface Place {
  start: number
  end: number
}

/** Finds the tag that ends a thought; `piece` is the latest part of its text. */
export const findThoughtEnd = (thought: string, piece: string): Place | undefined =>
  mayEnd(thought, piece)
    ? findTags(thought).find(({ isClosing, start, end }) => isClosing && !mayBeCode(thought, start, end))
    : undefined

/** The end of a thought that no tag has opened: a closing tag on a line of its own, and not in code. */
export function findLoneEnd(text: string, piece: string): Place | undefined {
  if (!mayEnd(text, piece)) return undefined
  const [tag] = findTags(text)
  if (!tag?.isClosing || mayBeCode(text, tag.start, tag.end)) return undefined
  const isAlone = /(^|\n)[ \t]*$/.test(text.slice(0, tag.start)) && /^[ \t]*\n/.test(text.slice(tag.end))
  return isAlone ? tag : undefined
}

/** Whether a tag may stand in code: the end of a fence or a quotation may still be to come. */
function mayBeCode(text: string, start: number, end: number): boolean {
  const before = text.slice(0, start)
  const fences = before.match(/^ {0,3}(`{3,}|~{3,})/gm) ?? []
  const quotes = before.slice(before.lastIndexOf('\n') + 1).match(/`/g) ?? []
  return fences.length % 2 === 1 || (quotes.length % 2 === 1 && !text.slice(end).includes('\n'))
}

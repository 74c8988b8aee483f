/**
 * What the database holds of a long message that grows. Blocks keep their identity while they do not change, and texts
 * only get longer, so only the new end is turned into JSON and sent: in the last round of a run as in the first, and of
 * a text of many megabytes as of a short one.
 */
import { countBytes } from '#shared/count-bytes.ts'
import { cutIntoPieces } from '#shared/text-pieces.ts'
import type { ContentBlock, UnifiedMessage } from '../../base/api/messages.ts'

type Content = UnifiedMessage['content']

export interface StoredContent {
  content: Content
  /** Where each block, or the one text, ends in the JSON text, in bytes of UTF-8. */
  ends: number[]
}

export interface Growth {
  stored: StoredContent
  /** The length of the content that is stored so far, and the place from which `text` replaces it. */
  length: number
  start: number
  text: string
}

export function growContent(before: StoredContent | undefined, content: Content): Growth {
  const isList = typeof content !== 'string'
  const known = before && isList === (typeof before.content !== 'string') ? before : undefined
  const items = itemsOf(content)
  const earlier = known ? itemsOf(known.content) : []
  const changed = items.findIndex((item, index) => item !== earlier[index])
  const kept = changed < 0 ? Math.min(items.length, earlier.length) : changed
  const ends = known?.ends.slice(0, kept) ?? []

  const addition = findAddition(earlier[kept], items[kept])
  const start = addition ? (known?.ends[kept] ?? 0) - addition.closing.length : (ends.at(-1) ?? 0)
  let text = ''
  let end = start
  const add = (json: string) => {
    end += countBytes(json)
    ends.push(end)
    text += json
  }
  if (addition) add(addition.json)
  for (const item of items.slice(ends.length)) {
    add(`${isList ? (ends.length ? ',' : '[') : ''}${JSON.stringify(item)}`)
  }
  if (isList) text += items.length ? ']' : '[]'
  const length = (known?.ends.at(-1) ?? 1) + (isList ? 1 : 0)
  return { stored: { content, ends }, length, start, text }
}

const itemsOf = (content: Content): (string | ContentBlock)[] =>
  typeof content === 'string' ? [content] : content

/**
 * What was added at the end of an earlier text, as JSON with the closing characters; undefined when anything else has
 * changed.
 */
function findAddition(before: string | ContentBlock | undefined, now: string | ContentBlock | undefined) {
  const earlier = textOf(before)
  const text = textOf(now)
  if (earlier === undefined || text === undefined || typeof before !== typeof now) return undefined
  // JSON writes half a surrogate pair in another way than the whole character.
  if (!text.startsWith(earlier) || /[\uD800-\uDBFF]$/.test(earlier.slice(-1))) return undefined
  const closing = typeof now === 'string' ? '"' : '"}'
  return { closing, json: JSON.stringify(text.slice(earlier.length)).slice(1, -1) + closing }
}

function textOf(item: string | ContentBlock | undefined): string | undefined {
  if (item === undefined || typeof item === 'string') return item
  return item.type === 'text' && Object.keys(item).at(-1) === 'text' ? item.text : undefined
}

/** So much is sent at a time: a message of many megabytes at once would hold up the page. */
const LONGEST_PIECE = 500_000

/** The content to store next: of a text that has grown by a lot, only as much as can be sent at once. */
export function nextToStore(before: Content | undefined, content: Content): Content {
  const items = itemsOf(content)
  const text = textOf(items.at(-1))
  const earlier = before === undefined ? undefined : textOf(itemsOf(before)[items.length - 1])
  const length = (earlier?.length ?? 0) + LONGEST_PIECE
  if (text === undefined || text.length <= length) return content
  const [piece = ''] = cutIntoPieces(text, length)
  return typeof content === 'string' ? piece : content.with(-1, { type: 'text', text: piece })
}

/**
 * What the database holds of a long message that grows, block by block. Blocks keep their identity while they do
 * not change, so only the new end is turned into JSON and sent, in the last round of a run as in the first.
 */
import type { ContentBlock } from '../../lib/api/messages.ts'

export interface StoredContent {
  blocks: ContentBlock[]
  /** Where each block ends in the JSON text of the list, in bytes of UTF-8. */
  ends: number[]
}

export interface Growth {
  stored: StoredContent
  /** The length of the content that is stored so far, and the place from which `text` replaces it. */
  length: number
  start: number
  text: string
}

export function growContent(before: StoredContent | undefined, blocks: ContentBlock[]): Growth {
  const changed = blocks.findIndex((block, index) => block !== before?.blocks[index])
  const kept = before ? (changed < 0 ? Math.min(blocks.length, before.blocks.length) : changed) : 0
  const ends = before?.ends.slice(0, kept) ?? []
  const start = ends.at(-1) ?? 0
  let text = ''
  for (const block of blocks.slice(kept)) {
    const json = `${ends.length ? ',' : '['}${JSON.stringify(block)}`
    ends.push((ends.at(-1) ?? 0) + utf8Length(json))
    text += json
  }
  text += blocks.length ? ']' : '[]'
  return { stored: { blocks, ends }, length: (before?.ends.at(-1) ?? 1) + 1, start, text }
}

function utf8Length(text: string): number {
  return new TextEncoder().encode(text).length
}

/**
 * Each request repeats the whole conversation, so one picture that a model cannot see, or its server does not take, would
 * refuse them all. What was refused is from then on named in its place.
 */
import { blocksOf, type ContentBlock, type ImageBlock, type UnifiedMessage } from './messages.ts'
import type { Failure } from './request-error.ts'

const refused = new WeakSet<ImageBlock>()

export const isRefusedPicture = (block: ImageBlock) => refused.has(block)

const STATUSES = [400, 404, 415, 422]
const ABOUT_PICTURES = /image|vision|multi-?modal/i

/** Answers whether the request may succeed without the pictures of these messages, after it failed with them. */
export function refusePictures(messages: UnifiedMessage[], { status = 0, message }: Failure): boolean {
  if (!STATUSES.includes(status) || !ABOUT_PICTURES.test(message)) return false
  const pictures = findPictures(messages).filter((picture) => !refused.has(picture))
  for (const picture of pictures) refused.add(picture)
  return pictures.length > 0
}

export const findPictures = (messages: UnifiedMessage[]): ImageBlock[] =>
  messages.flatMap(blocksOf).flatMap(picturesOf)

/** Tools bring some too. */
function picturesOf(block: ContentBlock): ImageBlock[] {
  if (block.type === 'image') return [block]
  if (block.type !== 'tool_result' || typeof block.content === 'string') return []
  return block.content.filter((part) => part.type === 'image')
}

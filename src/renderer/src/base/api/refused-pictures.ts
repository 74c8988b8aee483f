/**
 * Each request repeats the whole conversation, so one picture that a model cannot see, or its server does not take, would
 * refuse them all. What was refused is from then on named in its place.
 */
import { blocksOf, type ContentBlock, type ImageBlock, type UnifiedMessage } from './messages.ts'

const refused = new WeakSet<ImageBlock>()

export const isRefusedPicture = (block: ImageBlock) => refused.has(block)

const ABOUT_PICTURES = /^HTTP 4(00|04|15|22): .*(image|vision|multi-?modal)/is

/** Answers whether the request may succeed without the pictures of these messages, after it failed with them. */
export function refusePictures(messages: UnifiedMessage[], failure: string): boolean {
  if (!ABOUT_PICTURES.test(failure)) return false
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

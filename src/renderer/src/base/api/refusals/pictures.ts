/**
 * Each request repeats the whole conversation, so one picture that a model cannot see, or its server does not take, would
 * refuse them all. What was refused is from then on named in its place.
 */
import { blocksOf, type ContentBlock, type ImageBlock, type UnifiedMessage } from '../messages.ts'
import type { Lesson, Refusals, RefusedRequest } from './refusals.ts'

const STATUSES = [400, 404, 415, 422]
const ABOUT_PICTURES = /image|vision|multi-?modal/i
/** Some servers call it a failure of their own that the model sees nothing. Other failures of theirs pass. */
const SEES_NOTHING =
  /(image|vision|multi-?modal)\b.{0,20} not supported|not support (image|vision|multi-?modal)|mmproj/i

/** An agent that looks at pages gathers hundreds; some servers take a single one. */
const TOO_MANY = /too many images.*?(?:> |up to )(\d+)|at most (\d+) image/is

/** Answers whether the request may succeed without the pictures of these messages, after it failed with them. */
export function refusePictures({ messages, failure }: RefusedRequest, { blocks }: Refusals): Lesson {
  const { status = 0, message } = failure
  const isMeant = STATUSES.includes(status) ? ABOUT_PICTURES.test(message) : SEES_NOTHING.test(message)
  if (!isMeant) return false
  const [, ...numbers] = TOO_MANY.exec(message) ?? []
  // Half of them, so that the next ones do not change again what the service has in its cache.
  const kept = Math.ceil(Number(numbers.find(Boolean) ?? 0) / 2)
  const sent = findPictures(messages).filter((picture) => !blocks.has(picture))
  const pictures = sent.slice(0, sent.length > kept ? sent.length - kept : undefined)
  for (const picture of pictures) blocks.add(picture)
  const given = messages.flatMap(blocksOf)
  // The agent finds in its place what a tool has brought.
  return pictures.some((picture) => given.includes(picture))
    ? { type: 'left_out', what: 'pictures' }
    : pictures.length > 0
}

export const findPictures = (messages: UnifiedMessage[]): ImageBlock[] =>
  messages.flatMap(blocksOf).flatMap(picturesOf)

/** Tools bring some too. */
export function picturesOf(block: ContentBlock): ImageBlock[] {
  if (block.type === 'image') return [block]
  if (block.type !== 'tool_result' || typeof block.content === 'string') return []
  return block.content.filter((part) => part.type === 'image')
}

/**
 * What servers say against the reasoning in a conversation, and what they get from then on.
 *
 * A server takes back only the reasoning that it has signed itself, and some know no such field at all. Which
 * server a stored thought came from is not known, so what one has refused is left out from then on.
 */
import { blocksOf, type ContentBlock, type UnifiedMessage } from './messages.ts'
import type { RequestBody } from './request-body.ts'
import { type Failure, isBadRequest } from './request-error.ts'

const refused = new WeakSet<ContentBlock>()

export const isRefused = (block: ContentBlock) => refused.has(block)

const ABOUT_REASONING = /thinking|reasoning|signature|encrypted/i

/** Claude goes on from a tool's result only with its own thoughts about the call, or without thinking at all. */
const MISSES_THOUGHT = /expected .{0,3}thinking/i

const withoutThinking = new WeakSet<UnifiedMessage[]>()

export const mayThink = (messages: UnifiedMessage[]) => !withoutThinking.has(messages)

/**
 * Some models want a thought before everything that was answered, though another model may have answered it, or they
 * themselves without a thought.
 */
const WANTS_THOUGHTS = /reasoning_content\W.{0,60}(missing|must be passed)|missing\W+reasoning_content/is

const wanting = new Set<unknown>()

export const wantsThoughts = (model: string) => wanting.has(model)

/** Answers whether the request may succeed with other reasoning in these messages, or without, after it failed. */
export function refuseReasoning(messages: UnifiedMessage[], body: RequestBody, failure: Failure): boolean {
  const { message } = failure
  if (!isBadRequest(failure) || !ABOUT_REASONING.test(message)) return false
  if (WANTS_THOUGHTS.test(message)) {
    const { model } = body.value
    const isNew = !wanting.has(model)
    wanting.add(model)
    return isNew
  }
  if (MISSES_THOUGHT.test(message)) {
    const mayHelp = mayThink(messages)
    withoutThinking.add(messages)
    return mayHelp
  }
  const blocks = messages
    .flatMap(blocksOf)
    .filter((block) => block.type === 'thinking' && !refused.has(block))
  for (const block of blocks) refused.add(block)
  return blocks.length > 0
}

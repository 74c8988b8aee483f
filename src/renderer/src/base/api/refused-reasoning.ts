/**
 * A server takes back only the reasoning that it has signed itself, and some know no such field at all. Which
 * server a stored thought came from is not known, so what one has refused is left out from then on.
 */
import { blocksOf, type ContentBlock, type UnifiedMessage } from './messages.ts'

const refused = new WeakSet<ContentBlock>()

export const isRefused = (block: ContentBlock) => refused.has(block)

const ABOUT_REASONING = /^HTTP 4(00|22): .*(thinking|reasoning|signature|encrypted)/is

/** Claude goes on from a tool's result only with its own thoughts about the call, or without thinking at all. */
const MISSES_THOUGHT = /^HTTP 400: .*expected .{0,3}thinking/is

const withoutThinking = new WeakSet<UnifiedMessage[]>()

export const mayThink = (messages: UnifiedMessage[]) => !withoutThinking.has(messages)

/** Answers whether the request may succeed without the reasoning of these messages, after it failed with it. */
export function refuseReasoning(messages: UnifiedMessage[], failure: string): boolean {
  if (!ABOUT_REASONING.test(failure)) return false
  if (MISSES_THOUGHT.test(failure)) {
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

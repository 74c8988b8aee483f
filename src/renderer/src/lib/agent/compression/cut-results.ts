/** What tools have brought is most of a long conversation. Cutting it costs no request, and the model can ask for it again. */
import type { ContentBlock, UnifiedMessage } from '../../../base/api/messages.ts'
import { texts } from '../../../locales/texts.ts'
import { cutText } from '../../../stores/agent/tool-call-limits.ts'
import { serializeResult } from './conversation-summary.ts'

const MESSAGES_KEPT = 6

/** All but the latest: the model still sees how they began. */
export function cutOldResults(messages: UnifiedMessage[]): UnifiedMessage[] {
  const old = changeBlocks(messages.slice(0, -MESSAGES_KEPT), (block) => {
    // A signature covers its text, so the servers refuse one without the other.
    if (block.type !== 'thinking' || block.encryptedContent) return cutResult(block, 500)
    return { ...block, thinking: texts.t('contextCompression.clearedThinking', { ns: 'agent' }) }
  })
  return [...old, ...messages.slice(-MESSAGES_KEPT)]
}

/** For when the latest alone are more than the model has room for. The same messages if they are short. */
export function cutAllResults(messages: UnifiedMessage[]): UnifiedMessage[] {
  const cut = changeBlocks(messages, (block) => cutResult(block, 2000))
  return cut.every((message, index) => message === messages[index]) ? messages : cut
}

/** What was cut, for the summary to come. */
const originals = new WeakMap<ContentBlock, ContentBlock>()

export const restoreResults = (messages: UnifiedMessage[]): UnifiedMessage[] =>
  changeBlocks(messages, (block) => originals.get(block) ?? block)

/** Of what says that it was cut. */
const NOTE_LENGTH = 100

function cutResult(block: ContentBlock, limit: number): ContentBlock {
  if (block.type !== 'tool_result' || serializeResult(block).length <= limit + NOTE_LENGTH) return block
  const original = originals.get(block) ?? block
  const cut = { ...block, content: cutText(serializeResult(original as typeof block), limit) }
  originals.set(cut, original)
  return cut
}

function changeBlocks(
  messages: UnifiedMessage[],
  change: (block: ContentBlock) => ContentBlock,
): UnifiedMessage[] {
  return messages.map((message) => {
    if (typeof message.content === 'string') return message
    const content = message.content.map(change)
    return content.every((block, index) => block === message.content[index])
      ? message
      : { ...message, content }
  })
}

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

/**
 * For when the latest alone are more than the model has room for: one length after the other until there is room, so that
 * the longest are cut first. The same messages if they are shorter.
 */
export const LENGTHS = [16_000, 6000, 2000]

export function cutAllResults(messages: UnifiedMessage[], limit: number): UnifiedMessage[] {
  const cut = changeBlocks(messages, (block) => cutResult(block, limit, tellCut))
  return cut.every((message, index) => message === messages[index]) ? messages : cut
}

/** Without the reason a model would take it for the limit of its tool, and do the same again. */
const tellCut = (text: string, limit: number) =>
  `${cutText(text, limit)}\n[Together these results were more than you can read at once. Ask for fewer at a time, or for a part: Read with offset and limit, or Grep.]`

/** What was cut, for the summary to come. */
const originals = new WeakMap<ContentBlock, ContentBlock>()

export const restoreResults = (messages: UnifiedMessage[]): UnifiedMessage[] =>
  changeBlocks(messages, (block) => originals.get(block) ?? block)

/** Of what says that it was cut. */
const NOTE_LENGTH = 250

function cutResult(block: ContentBlock, limit: number, cut = cutText): ContentBlock {
  if (block.type !== 'tool_result' || serializeResult(block).length <= limit + NOTE_LENGTH) return block
  const original = originals.get(block) ?? block
  const shorter = { ...block, content: cut(serializeResult(original as typeof block), limit) }
  originals.set(shorter, original)
  return shorter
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

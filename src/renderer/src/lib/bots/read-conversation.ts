/** What agents read of a bot's conversation: those who answer its chat, and those who answer its owner there. */
import { blocksOf, type ContentBlock, textsOf, type UnifiedMessage } from '../../base/api/messages.ts'
import type { Session } from '../../stores/chat/session.ts'
import { isQuestion } from '../../stores/chat/transcript.ts'
import { FROM_CHAT } from './describe-chat.ts'
import { withoutOwnTags } from './outside-text.ts'
import { readChatSide } from './read-reply.ts'

export function readForChat(messages: UnifiedMessage[], { writesMemory }: Session): UnifiedMessage[] {
  const own = readChatSide(messages)
  // Nothing that was said before gets into what instructs all later answers.
  const from = writesMemory ? own.findLastIndex(isQuestion) : 0
  return own.slice(from).map(quoteAnswer).map(markSummary)
}

/** Also in a copy of such a conversation. */
export const readForOwner = (messages: UnifiedMessage[]): UnifiedMessage[] =>
  messages
    .filter(({ source }) => source !== 'chat_summary')
    .map(quoteAnswer)
    .map(markForOwner)

/** People there have the agent write whatever they like. Later ones must not take it for a word of the application. */
function quoteAnswer(message: UnifiedMessage): UnifiedMessage {
  const { role, source, content } = message
  const isMeant = source === 'chat_summary' || (source === 'bot' && role === 'assistant')
  if (!isMeant || textsOf(content).every((text) => withoutOwnTags(text) === text)) return message
  if (typeof content === 'string') return { ...message, content: withoutOwnTags(content) }
  const quote = (block: ContentBlock) =>
    block.type === 'text' ? { ...block, text: withoutOwnTags(block.text) } : block
  return { ...message, content: content.map(quote) }
}

/** It stands for what was said in the chat alone, and is the only one that those runs know. */
const markSummary = (message: UnifiedMessage): UnifiedMessage =>
  message.source === 'chat_summary' ? { ...message, source: 'summary' } : message

function markForOwner(message: UnifiedMessage): UnifiedMessage {
  if (message.source !== 'bot' || message.role !== 'user') return message
  const { content } = message
  if (typeof content === 'string') return { ...message, content: `${FROM_CHAT} ${content}` }
  const mark: ContentBlock = { type: 'text', text: FROM_CHAT }
  return { ...message, content: [mark, ...blocksOf(message)] }
}

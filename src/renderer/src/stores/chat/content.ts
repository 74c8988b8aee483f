/** How an answer grows while a model streams it. A step that changes nothing gives back the same message. */
import {
  blocksOf,
  type ContentBlock,
  type ThinkingBlock,
  type ToolUseBlock,
  type UnifiedMessage,
} from '../../base/api/messages.ts'

const THINK_TAG = /<\s*\/?\s*think\s*>/gi

export function appendText(message: UnifiedMessage, text: string): UnifiedMessage {
  const { content } = message
  if (!text) return message
  if (typeof content === 'string') return { ...message, content: content + text }
  const last = content.at(-1)
  if (last?.type !== 'text') return { ...message, content: [...content, { type: 'text', text }] }
  return { ...message, content: content.with(-1, { ...last, text: last.text + text }) }
}

/** Some models send their thinking with the tags that enclose it, and a tag may arrive in two pieces. */
export function appendThinking(message: UnifiedMessage, piece: string, now: number): UnifiedMessage {
  const text = piece.replace(THINK_TAG, '')
  if (!text) return message
  const blocks = blocksOf(message)
  const open = blocks.findLastIndex((block) => block.type === 'thinking' && !block.completedAt)
  const block = blocks[open]
  if (block?.type === 'thinking') return { ...message, content: blocks.with(open, think(block, text)) }
  return addThinkingBlock(message, { type: 'thinking', thinking: text, startedAt: now })
}

/** By its block: what at the end of the thinking may be the beginning of a tag. To look for it at each piece would cost more each time. */
const begunTags = new WeakMap<ThinkingBlock, string>()

function think(block: ThinkingBlock, piece: string): ThinkingBlock {
  const begun = begunTags.get(block) ?? findBegunTag(block.thinking)
  const end = (begun + piece).replace(THINK_TAG, '')
  const before = begun ? block.thinking.slice(0, -begun.length) : block.thinking
  const next = { ...block, thinking: before + end }
  begunTags.set(next, findBegunTag(end))
  return next
}

function findBegunTag(text: string): string {
  const start = text.lastIndexOf('<')
  return start >= 0 && /^<[\s/think]*$/i.test(text.slice(start)) ? text.slice(start) : ''
}

/**
 * Belongs to the latest thinking that has none yet, or else replaces the provider's own latest one. Behind a call it is
 * another thought: some models show nothing of theirs but the signature.
 */
export function setEncryptedThinking(
  message: UnifiedMessage,
  encrypted: Required<Pick<ThinkingBlock, 'encryptedContent' | 'encryptedContentProvider'>>,
  now: number,
): UnifiedMessage {
  const blocks = blocksOf(message)
  const unsigned = blocks.findLastIndex((block) => block.type === 'thinking' && !block.encryptedContent)
  const own = blocks.findLastIndex(
    (block) =>
      block.type === 'thinking' && block.encryptedContentProvider === encrypted.encryptedContentProvider,
  )
  const lastCall = blocks.findLastIndex(({ type }) => type === 'tool_use')
  const index = unsigned >= 0 ? unsigned : own > lastCall ? own : -1
  const block = blocks[index]
  if (block?.type === 'thinking') {
    return { ...message, content: blocks.with(index, { ...block, ...encrypted }) }
  }
  return addThinkingBlock(message, { type: 'thinking', thinking: '', startedAt: now, ...encrypted })
}

export function completeThinking(message: UnifiedMessage, now: number): UnifiedMessage {
  if (!blocksOf(message).some((block) => block.type === 'thinking' && !block.completedAt)) return message
  const content = blocksOf(message).map((block) =>
    block.type === 'thinking' && !block.completedAt ? { ...block, completedAt: now } : block,
  )
  return { ...message, content }
}

export function appendToolUse(message: UnifiedMessage, toolUse: ToolUseBlock): UnifiedMessage {
  return appendBlock(message, toolUse)
}

export function appendFailure(message: UnifiedMessage, text: string): UnifiedMessage {
  return appendBlock(message, { type: 'failure', text })
}

function appendBlock(message: UnifiedMessage, block: ContentBlock): UnifiedMessage {
  const { content } = message
  const blocks: ContentBlock[] = typeof content === 'string' ? [{ type: 'text', text: content }] : content
  return { ...message, content: [...blocks, block] }
}

/** Conversations from before failures had a block of their own hold them in the answer, as a quotation. */
const FAILURE_IN_TEXT = /^\n\n> \*\*Error:\*\* (.+)$/s

/**
 * Only of a text that holds nothing else: one that was said before it, and ends in such a quotation, may be the model's
 * own.
 */
export function separateFailure(content: UnifiedMessage['content']): UnifiedMessage['content'] {
  const separate = (text: string): ContentBlock | undefined => {
    const failure = FAILURE_IN_TEXT.exec(text)?.[1]
    return failure ? { type: 'failure', text: failure } : undefined
  }
  if (typeof content !== 'string')
    return content.map((block) => (block.type === 'text' && separate(block.text)) || block)
  const failure = separate(content)
  return failure ? [failure] : content
}

export function setToolUseInput(
  message: UnifiedMessage,
  toolUseId: string,
  input: ToolUseBlock['input'],
): UnifiedMessage {
  const blocks = blocksOf(message)
  const index = blocks.findLastIndex((block) => block.type === 'tool_use' && block.id === toolUseId)
  const block = blocks[index]
  if (block?.type !== 'tool_use') return message
  return { ...message, content: blocks.with(index, { ...block, input }) }
}

/** Thinking comes before the text that a message may already hold as plain text. */
function addThinkingBlock(message: UnifiedMessage, thinking: ThinkingBlock): UnifiedMessage {
  const { content } = message
  if (typeof content !== 'string') return { ...message, content: [...content, thinking] }
  return { ...message, content: content ? [thinking, { type: 'text', text: content }] : [thinking] }
}

/**
 * Results of tools are most of a long conversation. Once it fills the model's window, models read only the beginning of the
 * older results, and can call the tools again. A mark in the conversation says which results are older, so that each request
 * cuts the same ones: whenever more are cut, the service reads, and charges, all that follows anew.
 */
import { cutText } from '../cut-text.ts'
import { blocksOf, type ContentBlock, type ToolResultBlock, type UnifiedMessage } from './messages.ts'
import { splitSubAgentHeader } from './sub-agent-header.ts'

const LONGEST = 500
/** Room for the note that says that a result was cut. */
const NOTE_LENGTH = 250

export const holdsResults = (message: UnifiedMessage) =>
  blocksOf(message).some(({ type }) => type === 'tool_result')

const isMark = (block: ContentBlock) => block.type === 'tool_result' && block.cutsEarlier === true

export function cutMarked(messages: UnifiedMessage[]): UnifiedMessage[] {
  const at = messages.findLastIndex((message) => blocksOf(message).some(isMark))
  return at < 0 ? messages : [...messages.slice(0, at).map(shorten), ...messages.slice(at)]
}

/** Marks the results before this message as older. */
export function markCut(message: UnifiedMessage): UnifiedMessage {
  const blocks = blocksOf(message)
  const at = blocks.findIndex(({ type }) => type === 'tool_result')
  const block = blocks[at]
  return block?.type === 'tool_result'
    ? { ...message, content: blocks.with(at, { ...block, cutsEarlier: true }) }
    : message
}

/** Kept by message, since a conversation has the same objects with each request. */
const shortened = new WeakMap<UnifiedMessage, UnifiedMessage>()

function shorten(message: UnifiedMessage): UnifiedMessage {
  const known = shortened.get(message)
  if (known) return known
  const cut = changeBlocks(message, (block) => cutResult(block, LONGEST))
  shortened.set(message, cut)
  return cut
}

/** The whole blocks of results that were cut, for the next summary. */
const originals = new WeakMap<ContentBlock, ContentBlock>()

export const restoreResults = (messages: UnifiedMessage[]): UnifiedMessage[] =>
  messages.map((message) => changeBlocks(message, (block) => originals.get(block) ?? block))

export function cutResult(block: ContentBlock, limit: number, cut = cutText): ContentBlock {
  if (block.type !== 'tool_result' || textOfResult(block).length <= limit + NOTE_LENGTH) return block
  const original = originals.get(block) ?? block
  const shorter = { ...block, content: cut(textOfResult(original as ToolResultBlock), limit) }
  originals.set(shorter, original)
  return shorter
}

const textOfResult = ({ content }: ToolResultBlock): string =>
  typeof content === 'string'
    ? splitSubAgentHeader(content).body
    : content.map((part) => (part.type === 'text' ? part.text : '[Image attachment]')).join('\n')

export function changeBlocks(
  message: UnifiedMessage,
  change: (block: ContentBlock) => ContentBlock,
): UnifiedMessage {
  if (typeof message.content === 'string') return message
  const content = message.content.map(change)
  return content.every((block, index) => block === message.content[index]) ? message : { ...message, content }
}

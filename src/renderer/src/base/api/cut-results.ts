/**
 * What tools have brought is most of a long conversation. Once that fills, models read only the beginning of the older
 * results, and can ask for them again. From where on, a mark in the conversation says, so that each request says the same:
 * one that cut a little more each time would be new to its service, which then reads, and charges, all of it anew.
 */
import { cutText } from '../cut-text.ts'
import { blocksOf, type ContentBlock, type ToolResultBlock, type UnifiedMessage } from './messages.ts'
import { splitSubAgentHeader } from './sub-agent-header.ts'

const LONGEST = 500
/** Of what says that it was cut. */
const NOTE_LENGTH = 250

export const holdsResults = (message: UnifiedMessage) =>
  blocksOf(message).some(({ type }) => type === 'tool_result')

const isMark = (block: ContentBlock) => block.type === 'tool_result' && block.cutsEarlier === true

export function cutMarked(messages: UnifiedMessage[]): UnifiedMessage[] {
  const at = messages.findLastIndex((message) => blocksOf(message).some(isMark))
  return at < 0 ? messages : [...messages.slice(0, at).map(shorten), ...messages.slice(at)]
}

/** The results before this one are older from now on. */
export function markCut(message: UnifiedMessage): UnifiedMessage {
  const blocks = blocksOf(message)
  const at = blocks.findIndex(({ type }) => type === 'tool_result')
  const block = blocks[at]
  return block?.type === 'tool_result'
    ? { ...message, content: blocks.with(at, { ...block, cutsEarlier: true }) }
    : message
}

/** A conversation has the same messages each time. */
const shortened = new WeakMap<UnifiedMessage, UnifiedMessage>()

function shorten(message: UnifiedMessage): UnifiedMessage {
  const known = shortened.get(message)
  if (known) return known
  const cut = changeBlocks(message, (block) => cutResult(block, LONGEST))
  shortened.set(message, cut)
  return cut
}

/** What was cut, for the summary to come. */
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

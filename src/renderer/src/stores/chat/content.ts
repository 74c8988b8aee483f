/** How an answer grows while a model streams it. A step that changes nothing gives back the same message. */
import {
  blocksOf,
  type ContentBlock,
  type CutOffBlock,
  type FailureBlock,
  type ThinkingBlock,
  type ThinkingSeal,
  type ToolUseBlock,
  type UnifiedMessage,
} from '../../base/api/messages.ts'

export function appendText(message: UnifiedMessage, text: string): UnifiedMessage {
  const { content } = message
  if (!text) return message
  if (typeof content === 'string') return { ...message, content: content + text }
  const last = content.at(-1)
  // A text marked `isBeforeResult` belongs to the answer before this one.
  if (last?.type !== 'text' || last.isBeforeResult)
    return { ...message, content: [...content, { type: 'text', text }] }
  return { ...message, content: content.with(-1, { ...last, text: last.text + text }) }
}

/** Begins a new block, so that the text to come stands apart from the one before it. */
export const beginText = (message: UnifiedMessage, phase?: string): UnifiedMessage =>
  appendBlock(message.content ? message : { ...message, content: [] }, {
    type: 'text',
    text: '',
    ...(phase && { phase }),
  })

/**
 * Thoughts are kept exactly as they came, even with the tags that some models put around them: a provider takes them back in
 * no other form.
 */
export function appendThinking(message: UnifiedMessage, text: string, now: number): UnifiedMessage {
  if (!text) return message
  const blocks = blocksOf(message)
  const index = findOpenThinking(blocks)
  const open = blocks[index]
  if (open?.type !== 'thinking') return addThinking(message, { thinking: text, startedAt: now })
  return { ...message, content: blocks.with(index, { ...open, thinking: open.thinking + text }) }
}

export function sealThinking(message: UnifiedMessage, seal: ThinkingSeal, now: number): UnifiedMessage {
  const blocks = blocksOf(message)
  const index = findOpenThinking(blocks)
  const open = blocks[index]
  const sealed = { ...seal, completedAt: now }
  if (open?.type !== 'thinking' || seal.isHidden)
    return addThinking(message, { thinking: '', startedAt: now, ...sealed })
  return { ...message, content: blocks.with(index, { ...open, ...sealed }) }
}

function addThinking(message: UnifiedMessage, thinking: Omit<ThinkingBlock, 'type'>): UnifiedMessage {
  const begun = message.content ? message : { ...message, content: [] }
  return appendBlock(begun, { type: 'thinking', ...thinking })
}

const findOpenThinking = (blocks: ContentBlock[]) =>
  blocks.findLastIndex((block) => block.type === 'thinking' && !block.completedAt)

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

export function appendFailure(message: UnifiedMessage, failure: Omit<FailureBlock, 'type'>): UnifiedMessage {
  return appendBlock(message, { type: 'failure', ...failure })
}

export function appendCutOff(
  message: UnifiedMessage,
  reason: CutOffBlock['reason'],
  explanation?: string,
): UnifiedMessage {
  return appendBlock(message, { type: 'cut_off', reason, ...(explanation && { explanation }) })
}

/** For an answer that was still being written when the application ended. */
export function endInterrupted(message: UnifiedMessage): UnifiedMessage {
  const { state, ...ended } = message
  return state === 'open' ? appendCutOff(ended, 'interrupted') : message
}

function appendBlock(message: UnifiedMessage, block: ContentBlock): UnifiedMessage {
  const { content } = message
  const blocks: ContentBlock[] = typeof content === 'string' ? [{ type: 'text', text: content }] : content
  return { ...message, content: [...blocks, block] }
}

export const setToolUseInput = (message: UnifiedMessage, toolUseId: string, input: ToolUseBlock['input']) =>
  changeToolUse(message, toolUseId, (call) => ({ ...call, input }))

export const completeToolUse = (
  message: UnifiedMessage,
  { id, input, attached }: Omit<ToolUseBlock, 'type'>,
) => changeToolUse(message, id, (call) => ({ ...call, input, ...(attached && { attached }) }))

export const beginToolUse = (message: UnifiedMessage, toolUseId: string) =>
  changeToolUse(message, toolUseId, ({ notBegun: _past, ...call }) => call)

/**
 * Marks what the latest answer has written after its tool calls, and so before their results. `start` is the index of the
 * block with which that answer begins.
 */
export function markAside(message: UnifiedMessage, start: number): UnifiedMessage {
  const blocks = blocksOf(message)
  const lastCall = blocks.findLastIndex(({ type }) => type === 'tool_use')
  if (lastCall < start || lastCall === blocks.length - 1) return message
  const content = blocks.map(
    (block, index): ContentBlock =>
      index > lastCall && (block.type === 'text' || block.type === 'thinking')
        ? { ...block, isBeforeResult: true }
        : block,
  )
  return { ...message, content }
}

function changeToolUse(
  message: UnifiedMessage,
  toolUseId: string,
  change: (call: ToolUseBlock) => ToolUseBlock,
): UnifiedMessage {
  const blocks = blocksOf(message)
  const index = blocks.findLastIndex((block) => block.type === 'tool_use' && block.id === toolUseId)
  const block = blocks[index]
  if (block?.type !== 'tool_use') return message
  return { ...message, content: blocks.with(index, change(block)) }
}

import { blocksOf, type ToolResultBlock, type ToolUseBlock, type UnifiedMessage } from './messages.ts'

export interface ToolCallPair {
  call: ToolUseBlock
  result: ToolResultBlock
  /** Index of the message that holds the result. */
  answeredAt: number
}

/**
 * The tool calls that have a result, wherever in the conversation. Some servers count their calls from 0 in
 * every answer, so an id alone does not tell them apart.
 */
export function pairToolCalls(messages: UnifiedMessage[]): ToolCallPair[] {
  const pairs: ToolCallPair[] = []
  const open = new Map<string, { askedAt: number; calls: ToolUseBlock[] }>()
  for (const [index, message] of messages.entries()) {
    for (const block of blocksOf(message)) {
      if (block.type === 'tool_use') {
        const sameId = open.get(block.id)
        if (sameId?.askedAt === index) sameId.calls.push(block)
        else open.set(block.id, { askedAt: index, calls: [block] })
      }
      const call = block.type === 'tool_result' && open.get(block.toolUseId)?.calls.shift()
      if (call) pairs.push({ call, result: block, answeredAt: index })
    }
  }
  return pairs
}

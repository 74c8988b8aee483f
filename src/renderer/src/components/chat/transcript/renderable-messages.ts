/**
 * Which messages of a conversation show, and with what: the results of tools come in messages of their own, which are
 * not shown but belong to the calls of the answer before them.
 */
import type { ContentBlock, UnifiedMessage } from '../../../base/api/messages.ts'
import { isRealUserMessage, isToolResults } from '../../../stores/chat/transcript.ts'
import type { StoredResult } from '../tool-call/call-view.ts'

export type ToolResults = ReadonlyMap<string, StoredResult>

export interface RenderableMessage {
  messageIndex: number
  /** The message that the user can edit. */
  isLastUserMessage: boolean
  toolResults: ToolResults | undefined
}

export interface RenderableMessageMeta {
  items: RenderableMessage[]
  hasAssistantMessages: boolean
}

export function buildRenderableMessageMeta(
  messages: UnifiedMessage[],
  streamingMessageId: string | null,
): RenderableMessageMeta {
  const lastUserMessage = streamingMessageId ? -1 : messages.findLastIndex(isRealUserMessage)
  const items: RenderableMessage[] = []
  let results = new Map<string, StoredResult>()
  for (const [messageIndex, message] of [...messages.entries()].reverse()) {
    const { role, content } = message
    if (isToolResults(message)) {
      collectToolResults(content as ContentBlock[], results)
      continue
    }
    const takesResults = role === 'assistant' && typeof content !== 'string' && results.size > 0
    items.push({
      messageIndex,
      isLastUserMessage: messageIndex === lastUserMessage,
      toolResults: takesResults ? results : undefined,
    })
    // A message of the system may stand anywhere, also between an answer and its results.
    if (role !== 'system') results = new Map()
  }
  return {
    items: items.reverse(),
    hasAssistantMessages: messages.some(({ role }) => role === 'assistant'),
  }
}

/** Of two results for one call, the one that is collected last holds. */
function collectToolResults(blocks: ContentBlock[], target: Map<string, StoredResult>): void {
  for (const block of blocks) {
    if (block.type !== 'tool_result') continue
    target.set(block.toolUseId, block)
  }
}

/** Compares the results themselves: every change of the conversation makes new maps, mostly with the same results. */
export function areToolResultsEqual(a: ToolResults | undefined, b: ToolResults | undefined): boolean {
  if (a === b) return true
  if (a?.size !== b?.size) return false
  return [...(a ?? [])].every(([id, { content, isError }]) => {
    const other = b?.get(id)
    return other?.content === content && other.isError === isError
  })
}

import type { ContentBlock, ToolUseBlock } from '../../../base/api/messages.ts'
import { toolCards } from '../../../features/tool-cards.ts'

/**
 * Puts the calls of an answer into lists for `ToolCalls`: neighbours of the same tool together, unless the tool has a
 * card of its own, and all that change the plan. Blank texts must be gone already, since whatever stands between two calls parts them.
 */
export function groupToolCalls(
  blocks: ContentBlock[],
): (Exclude<ContentBlock, ToolUseBlock> | ToolUseBlock[])[] {
  const items: ReturnType<typeof groupToolCalls> = []
  for (const block of blocks) {
    const last = items.at(-1)
    if (block.type !== 'tool_use') items.push(block)
    else if (Array.isArray(last) && last[0] && isSameLine(last[0].name, block.name)) last.push(block)
    else items.push([block])
  }
  return items
}

const isSameLine = (one: string, other: string) =>
  changesPlan(one) ? changesPlan(other) : one === other && !toolCards.has(one)

/** Each of these calls shows the whole plan as it is now. */
export const changesPlan = (name: string) => name === 'TaskCreate' || name === 'TaskUpdate'

import type { ContentBlock } from '../../../base/api/messages.ts'
import { findFailure } from './answer-parts.ts'

export interface CutContent {
  blocks: ContentBlock[]
  /** So many characters are left out. */
  hiddenLength: number
}

/**
 * Cuts the texts of an answer to a length that can be drawn. Of a text that grows the beginning is taken once: each time
 * anew, that would copy all of a flood of 50 MB for every piece that arrives.
 */
export function createTextCutter(): (
  blocks: ContentBlock[],
  limit: number,
  isStreaming: boolean,
) => CutContent {
  const beginnings = new Map<number, string>()
  const cut = (text: string, index: number, limit: number) => {
    const known = beginnings.get(index)
    if (known?.length === limit) return known
    const beginning = text.slice(0, limit)
    beginnings.set(index, beginning)
    return beginning
  }
  return (blocks, limit, isStreaming) => {
    let hiddenLength = 0
    const shown = blocks.map((block, index): ContentBlock => {
      const text = block.type === 'text' ? block.text : block.type === 'thinking' ? block.thinking : ''
      if (text.length <= limit) return block
      // Why it ended must be seen. While it grows, nothing has failed yet.
      const end = isStreaming ? text.length : findFailure(text)
      const failure = end < limit ? '' : text.slice(end)
      hiddenLength += text.length - limit - failure.length
      const beginning = cut(text, index, limit) + failure
      return block.type === 'text'
        ? { ...block, text: beginning }
        : { ...block, type: 'thinking', thinking: beginning }
    })
    return { blocks: shown, hiddenLength }
  }
}

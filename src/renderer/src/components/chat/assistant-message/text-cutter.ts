import type { ContentBlock } from '../../../base/api/messages.ts'

export interface CutContent {
  blocks: ContentBlock[]
  /** How many characters are left out. */
  hiddenLength: number
}

/**
 * Cuts the texts of an answer to a length that can be drawn. The beginning of a text that grows is kept: taken anew for
 * every piece that arrives, it would copy all of a 50 MB text each time.
 */
export function createTextCutter(): (blocks: ContentBlock[], limit: number) => CutContent {
  const beginnings = new Map<number, string>()
  const cut = (text: string, index: number, limit: number) => {
    const known = beginnings.get(index)
    if (known?.length === limit) return known
    const beginning = text.slice(0, limit)
    beginnings.set(index, beginning)
    return beginning
  }
  return (blocks, limit) => {
    let hiddenLength = 0
    const shown = blocks.map((block, index): ContentBlock => {
      const text = block.type === 'text' ? block.text : block.type === 'thinking' ? block.thinking : ''
      if (text.length <= limit) return block
      hiddenLength += text.length - limit
      const beginning = cut(text, index, limit)
      return block.type === 'text'
        ? { ...block, text: beginning }
        : { ...block, type: 'thinking', thinking: beginning }
    })
    return { blocks: shown, hiddenLength }
  }
}

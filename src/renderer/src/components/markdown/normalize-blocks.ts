import type { ContentBlock } from '../../base/api/messages.ts'
import { stripClosingTag, stripThinkTagMarkers, stripThinkTags } from '../../base/api/think-tags.ts'

/**
 * A message's blocks as they are drawn: neighbouring texts and thoughts are joined, blank ones left out, and
 * reasoning that the model also wrote into its text is not shown twice.
 */
export function normalizeStructuredBlocks(blocks: ContentBlock[]): ContentBlock[] {
  const result: ContentBlock[] = []
  for (const block of blocks) {
    const last = result.at(-1)
    if (block.type === 'text') {
      const text = last?.type === 'thinking' ? stripThinkTags(stripClosingTag(block.text)) : block.text
      if (!text.trim()) continue
      if (last?.type !== 'text') {
        result.push({ ...block, text })
        continue
      }
      // A model's comment and the answer after it each begin a paragraph of their own.
      const isApart = block.phase !== undefined || last.isBeforeResult
      result[result.length - 1] = { ...last, text: `${last.text}${isApart ? '\n\n' : ''}${text}` }
    } else if (block.type === 'thinking') {
      const thinking = stripThinkTagMarkers(block.thinking).trim()
      if (!thinking) continue
      if (last?.type !== 'thinking') {
        result.push({ ...block, thinking })
        continue
      }
      const isParted = last.thinking.endsWith('\n') || thinking.startsWith('\n')
      result[result.length - 1] = {
        ...last,
        thinking: last.thinking + (isParted ? '' : '\n') + thinking,
        startedAt: last.startedAt ?? block.startedAt,
        completedAt: block.completedAt ?? last.completedAt,
      }
    } else {
      result.push(block)
    }
  }
  return result
}

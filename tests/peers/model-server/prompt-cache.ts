/**
 * Works like the cache that services keep for some minutes: the beginning that a request has in common with an earlier one
 * costs little. Claude's cache keeps only beginnings that end in a mark (`cache_control`), and looks for them up to twenty
 * blocks before a mark.
 */
import type { ReceivedRequest } from './script.ts'

type Block = Record<string, unknown> & { cache_control?: object }

interface Reading {
  /** The part of the request that the cache had, by its length. */
  share: number
  /** How many of the request's blocks, messages or items the cache did not have. */
  readAnew: number
  marks: number
}

const LOOKED_BACK = 20

export function createPromptCache() {
  const kept = new Set<string>()
  return {
    read({ body, format }: Pick<ReceivedRequest, 'body' | 'format'>): Reading {
      const isMarked = format === 'anthropic'
      let text = ''
      const blocks = listBlocks(body as Record<string, unknown>).map(({ cache_control, ...block }) => {
        text += JSON.stringify(block)
        return { isMark: !isMarked || cache_control !== undefined, text }
      })
      const marks = blocks.flatMap(({ isMark }, index) => (isMark ? index : []))
      const found = blocks.findLastIndex(
        ({ text }, index) =>
          kept.has(text) && marks.some((mark) => mark >= index && mark - index <= LOOKED_BACK),
      )
      for (const mark of marks) kept.add(blocks[mark]?.text ?? '')
      return {
        share: (blocks[found]?.text.length ?? 0) / text.length,
        readAnew: blocks.length - 1 - found,
        marks: marks.length,
      }
    },
  }
}

/** The parts of a request in the order in which services read them. */
function listBlocks({ tools, system, messages, input }: Record<string, unknown>): Block[] {
  const said = listOf(messages ?? input).flatMap((message): Block[] =>
    // Only Claude's format has marks within a message.
    system && Array.isArray(message.content) ? message.content : [message],
  )
  return [...listOf(tools), ...listOf(system), ...said]
}

const listOf = (value: unknown) => (Array.isArray(value) ? (value as Block[]) : [])

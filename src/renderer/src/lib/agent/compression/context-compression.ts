/**
 * Keeps a long conversation within the model's context window. Blanking old tool results costs nothing; beyond
 * that the model sums up the middle, and the task, the summary and the latest messages remain.
 */
import { nanoid } from 'nanoid'
import { blocksOf, type ContentBlock, type UnifiedMessage } from '../../../base/api/messages.ts'
import type { ProviderConfig } from '../../../base/api/provider.ts'
import { texts } from '../../../locales/texts.ts'
import { isCompressionNote } from '../../../stores/chat/transcript.ts'
import { callSummarizer, serializeMessages, serializeResult } from './conversation-summary.ts'
import { sanitizeOrphanedToolBlocks } from './orphaned-tool-blocks.ts'

export interface CompressionConfig {
  enabled: boolean
  /** In tokens, as are the fractions' wholes. */
  contextLength: number
  /** From this fraction of the window on the model sums up the conversation. */
  threshold: number
  /** From this one on old tool results are blanked. */
  preCompressThreshold?: number
}

export interface Compression {
  messages: UnifiedMessage[]
  result: { compressed: boolean; originalCount: number; newCount: number }
}

interface CompressionOptions {
  signal?: AbortSignal
  /** What the summary should dwell on. */
  focus?: string | undefined
  /** Stays word for word. */
  pinned?: string | undefined
}

const MIN_PRESERVE_COUNT = 4
const MAX_PRESERVE_COUNT = 10
const TOOL_RESULT_KEEP_RECENT = 6
const SHORT_RESULT = 200

export function shouldCompress(tokens: number, config: CompressionConfig): boolean {
  return fillOf(tokens, config) >= config.threshold
}

export function shouldPreCompress(tokens: number, config: CompressionConfig): boolean {
  const fill = fillOf(tokens, config)
  return fill >= (config.preCompressThreshold ?? 0.65) && fill < config.threshold
}

const fillOf = (tokens: number, { enabled, contextLength }: CompressionConfig) =>
  enabled && contextLength > 0 ? tokens / contextLength : 0

export function preCompressMessages(
  messages: UnifiedMessage[],
  kept = TOOL_RESULT_KEEP_RECENT,
): UnifiedMessage[] {
  const recent = messages.length - kept
  return messages.map((message, index) => {
    if (index >= recent || typeof message.content === 'string') return message
    const content = message.content.map(blank)
    return content.every((block, at) => block === message.content[at]) ? message : { ...message, content }
  })
}

function blank(block: ContentBlock): ContentBlock {
  if (block.type === 'tool_result' && serializeResult(block).length > SHORT_RESULT)
    return { ...block, content: say('clearedToolResult') }
  // A signature covers its text, so the servers refuse one without the other.
  if (block.type === 'thinking' && !block.encryptedContent)
    return { ...block, thinking: say('clearedThinking') }
  return block
}

/** How many of the latest messages stay as they are. */
const countKept = (count: number) =>
  Math.min(MAX_PRESERVE_COUNT, Math.max(MIN_PRESERVE_COUNT, Math.floor(count / 5)))

/** However long the messages are, there is nothing between the task and the latest ones to sum up. */
export const isTooShort = (count: number) => count <= countKept(count) + 2

/** Fails as a whole: nothing is replaced by half a summary. */
export async function compressMessages(
  messages: UnifiedMessage[],
  provider: ProviderConfig,
  { signal, focus, pinned }: CompressionOptions = {},
): Promise<Compression> {
  const originalCount = messages.length
  const unchanged = { messages, result: { compressed: false, originalCount, newCount: originalCount } }
  if (isTooShort(originalCount)) return unchanged
  const keep = countKept(originalCount)

  const firstTask = messages.findIndex(isTask)
  const lowest = firstTask + 1
  const tailStart = findCleanBoundary(messages, Math.max(lowest, originalCount - keep), lowest)
  // In a long run what the user asked last lies far back. A summary alone would blur it.
  const lastTask = messages.findLastIndex(isTask)
  const isKept = (index: number) => index === firstTask || index === lastTask || index >= tailStart
  const summarized = messages.filter((_message, index) => !isKept(index))
  if (!summarized.length) return unchanged

  const summary = await callSummarizer(serializeMessages(summarized), provider, { signal, focus })
  const compressed = sanitizeOrphanedToolBlocks([
    ...messages.slice(Math.max(0, firstTask), lowest),
    ...(pinned ? [userSays(`[Pinned Plan Context — DO NOT compress or discard]\n\n${pinned}`)] : []),
    userSays(say('summaryMessage', { count: summarized.length, summary })),
    ...(lastTask > firstTask && lastTask < tailStart ? messages.slice(lastTask, lastTask + 1) : []),
    ...messages.slice(tailStart),
  ])
  return {
    messages: compressed,
    result: { compressed: true, originalCount, newCount: compressed.length },
  }
}

/** A message of the user's own, and neither a tool's result, a team's report nor an earlier summary. */
function isTask(message: UnifiedMessage): boolean {
  const { role, source, content } = message
  if (role !== 'user' || source === 'team' || isCompressionNote(message)) return false
  return typeof content === 'string' || content.some(({ type }) => type === 'text' || type === 'image')
}

/**
 * So that what is kept does not begin with results whose calls were summarized. One message at a time: calls and
 * results take turns, and steps of two would go from results to results until nothing is left to sum up.
 */
function findCleanBoundary(messages: UnifiedMessage[], from: number, lowest: number): number {
  let start = from
  for (let step = 0; step < 40 && start > lowest && hasOrphanedResult(messages.slice(start)); step++) start--
  return start
}

function hasOrphanedResult(messages: UnifiedMessage[]): boolean {
  const blocks = messages.flatMap(blocksOf)
  const calls = new Set(blocks.map((block) => block.type === 'tool_use' && block.id))
  return blocks.some((block) => block.type === 'tool_result' && !calls.has(block.toolUseId))
}

const userSays = (content: string): UnifiedMessage => ({
  id: nanoid(),
  role: 'user',
  content,
  createdAt: Date.now(),
})

function say(key: 'clearedToolResult' | 'clearedThinking' | 'summaryMessage', values?: object): string {
  return texts.t(`contextCompression.${key}`, { ns: 'agent', ...values })
}

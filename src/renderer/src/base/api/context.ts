/**
 * What a model reads of a conversation, and how much room it takes. One that grew too long is summed up by a message of its
 * own, which stands where the summary ends. Nothing leaves the conversation for it: the model reads on from there, and
 * the user scrolls back as ever.
 */
import { countBytes } from '#shared/count-bytes.ts'
import { cutText } from '../cut-text.ts'
import { cutMarked } from './cut-results.ts'
import { blocksOf, type ContentBlock, isReport, textsOf, type UnifiedMessage } from './messages.ts'
import { withoutReminder } from './reminders.ts'

/** What the user asked for stays word for word up to this length. What is longer was mostly pasted, and is summed up too. */
const LONGEST_TASK = 10_000

/**
 * What a model reads: the conversation from the last summary on, with the user's first task, and the latest one if the agent
 * was still at it.
 */
export function contextOf(all: UnifiedMessage[]): UnifiedMessage[] {
  const messages = cutMarked(all.some(isReplaced) ? all.filter((message) => !isReplaced(message)) : all)
  const start = messages.findLastIndex(({ source }) => source === 'summary')
  if (start < 0) return messages
  const tasks = messages.slice(0, start).filter(isTask)
  const next = messages[start + 1]
  const [first, last] = [tasks[0], next && isTask(next) ? undefined : tasks.at(-1)]
  return [
    ...(first ? [shorten(first)] : []),
    ...messages.slice(start, start + 1).map((summary) => withPictures(summary, tasks.slice(1))),
    ...(last && last !== first ? [shorten(last)] : []),
    ...messages.slice(start + 1),
  ]
}

export const isReplaced = ({ state }: UnifiedMessage): boolean => state === 'replaced'

/** Each picture takes the room of a page of text. */
const MOST_PICTURES = 4

/**
 * Adds the pictures of earlier tasks, of which a summary can tell little: later questions may be about what it has left out.
 */
function withPictures(summary: UnifiedMessage, tasks: UnifiedMessage[]): UnifiedMessage {
  const pictures = tasks.flatMap(blocksOf).filter(({ type }) => type === 'image')
  if (!pictures.length) return summary
  const { content } = summary
  const said: ContentBlock[] = typeof content === 'string' ? [{ type: 'text', text: content }] : content
  const kept = pictures.slice(-MOST_PICTURES)
  return { ...summary, content: [...said, { type: 'text', text: PICTURES }, ...kept] }
}

const PICTURES = 'Pictures that the user has attached since the first message, the latest last:'

/** A message of the user's own, and neither a tool's result, a report nor a summary. */
export function isTask(message: UnifiedMessage): boolean {
  const { role, content } = message
  if (role !== 'user' || isReport(message) || isSummary(message)) return false
  return typeof content === 'string' || content.some(({ type }) => type === 'text' || type === 'image')
}

/** The id of the task on which the model works, the same in each request until it is done. */
export const questionOf = (messages: UnifiedMessage[]): string =>
  (messages.findLast(isTask) ?? messages[0])?.id ?? ''

/**
 * How summaries of early versions begin, in either language. They were written in the user's name, and what they replaced
 * was removed.
 */
const EARLY_HEADING = /^\[(Context Memory|上下文记忆|Pinned Plan Context)/

export const isSummary = ({ source, content }: Pick<UnifiedMessage, 'source' | 'content'>): boolean =>
  source === 'summary' ||
  source === 'chat_summary' ||
  (!source && textsOf(content).some((text) => EARLY_HEADING.test(text)))

/** Also leaves out the task's reminder: the summary says how things stand now. */
function shorten(asked: UnifiedMessage): UnifiedMessage {
  const task = withoutReminder(asked)
  const { content } = task
  if (!textsOf(content).some((text) => text.length > LONGEST_TASK)) return task
  if (typeof content === 'string') return { ...task, content: cutText(content, LONGEST_TASK) }
  return {
    ...task,
    content: content.map((block) =>
      block.type === 'text' ? { ...block, text: cutText(block.text, LONGEST_TASK) } : block,
    ),
  }
}

/**
 * How many tokens of the model's window the conversation fills, as far as it is known: what the last request has found, or
 * since then its summary.
 */
export function findContextTokens(messages: UnifiedMessage[]): number {
  const answer = messages.findLast(({ role, usage }) => role === 'assistant' && usage)
  const summary = messages.findLast(({ source }) => source === 'summary')
  const { contextTokens, inputTokens = 0, totalDurationMs = 0 } = answer?.usage ?? {}
  const countedAt = answer ? answer.createdAt + totalDurationMs : 0
  if (summary && summary.createdAt >= countedAt) return summary.usage?.contextTokens ?? 0
  return contextTokens ?? inputTokens
}

const BYTES_PER_TOKEN = 4
const IMAGE_TOKENS = 1500
/** What the format adds to each message. */
const MESSAGE_TOKENS = 4

/** Near enough to compare: four English letters make a token, and a Chinese character of three bytes not quite one. */
export const guessTokensOf = (text: string): number => countBytes(text) / BYTES_PER_TOKEN

/** Kept by message, since a conversation has the same objects with each request. */
const guessed = new WeakMap<UnifiedMessage, number>()

export function guessTokens(messages: UnifiedMessage[]): number {
  return messages.reduce((sum, message) => {
    const tokens = guessed.get(message) ?? MESSAGE_TOKENS + guessContent(message.content)
    guessed.set(message, tokens)
    return sum + tokens
  }, 0)
}

function guessContent(content: UnifiedMessage['content']): number {
  return typeof content === 'string'
    ? guessTokensOf(content)
    : content.reduce((sum, block) => sum + guessBlock(block), 0)
}

function guessBlock(block: ContentBlock): number {
  switch (block.type) {
    case 'text':
    case 'reminder':
      return guessTokensOf(block.text)
    case 'tool_use':
      return guessTokensOf(JSON.stringify(block.input))
    case 'tool_result':
      return guessContent(block.content)
    case 'image':
      return IMAGE_TOKENS
    // Thoughts are not counted, since most services leave out those of earlier turns.
    default:
      return 0
  }
}

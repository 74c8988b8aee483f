/**
 * A conversation as every model server accepts it. Stopped and failed turns leave behind what the servers
 * refuse, and since each request repeats the whole conversation, one such block would refuse them all.
 */
import type {
  ContentBlock,
  ThinkingBlock,
  ToolResultBlock,
  ToolUseBlock,
  UnifiedMessage,
} from './messages.ts'
import { toSendableImage } from './sendable-images.ts'

export interface WireRules {
  /** Whether this server takes the block back. */
  takesThinking?(block: ThinkingBlock): boolean
  /** Ids that another server chose may hold characters, or have a length, that this one refuses. */
  toolCallId?(id: string): string
}

/**
 * Leaves out system messages, blank texts and tool calls without a result. Each result stands right behind
 * its call: a stored turn holds all its rounds in one message, and goes out as the rounds that it was.
 */
export function toSendableMessages(messages: UnifiedMessage[], rules: WireRules = {}): UnifiedMessage[] {
  const calls = matchCalls(messages, rules)
  const turns = messages
    .filter(({ role }) => role !== 'system')
    .flatMap((message) => splitRounds(message, calls, messages))
    .map((message) => withSendableContent(message, rules))
    .filter(({ content }) => (typeof content === 'string' ? content.trim() : content.length))
  return joinNeighbours(turns)
}

interface AnsweredCall {
  call: ToolUseBlock
  result: ToolResultBlock
  /** Index of the message that holds the result. */
  answeredAt: number
}

function matchCalls(messages: UnifiedMessage[], rules: WireRules): Map<ContentBlock, AnsweredCall> {
  const results = new Map<string, Pick<AnsweredCall, 'result' | 'answeredAt'>[]>()
  for (const [answeredAt, { content }] of messages.entries()) {
    for (const result of typeof content === 'string' ? [] : content) {
      if (result.type !== 'tool_result') continue
      const known = results.get(result.toolUseId)
      if (known) known.push({ result, answeredAt })
      else results.set(result.toolUseId, [{ result, answeredAt }])
    }
  }

  const calls = new Map<ContentBlock, AnsweredCall>()
  const usedIds = new Set<string>()
  for (const block of messages.flatMap(({ content }) => (typeof content === 'string' ? [] : content))) {
    const answer = block.type === 'tool_use' && results.get(block.id)?.shift()
    if (!answer) continue
    // Some servers count their calls from 0 in every answer.
    let id = rules.toolCallId?.(block.id) ?? block.id
    while (usedIds.has(id)) id += '_'
    usedIds.add(id)
    calls.set(block, {
      call: { ...block, id, name: block.name.replace(/[^\w-]/g, '_') || 'unknown' },
      result: { ...answer.result, toolUseId: id },
      answeredAt: answer.answeredAt,
    })
  }
  return calls
}

/** Walks back from the end, since what a model said before a call belongs to that call's round. */
function splitRounds(
  message: UnifiedMessage,
  calls: Map<ContentBlock, AnsweredCall>,
  messages: UnifiedMessage[],
): UnifiedMessage[] {
  const { content } = message
  if (typeof content === 'string') return [message]

  const lastCall = content.flatMap((block) => calls.get(block) ?? []).at(-1)
  // What follows the last call is the answer to its results, unless the turn still goes on behind them.
  const isOver = lastCall && messages[lastCall.answeredAt + 1]?.role === 'user'
  let answeredAt = isOver ? undefined : lastCall?.answeredAt
  const rounds: { answeredAt?: number; said: ContentBlock[]; results: ContentBlock[] }[] = []
  for (const block of content.toReversed()) {
    const answered = calls.get(block)
    if (block.type === 'tool_result' || (block.type === 'tool_use' && !answered)) continue
    if (answered) answeredAt = answered.answeredAt
    let round = rounds[0]
    if (!round || round.answeredAt !== answeredAt) {
      round = { answeredAt, said: [], results: [] }
      rounds.unshift(round)
    }
    round.said.unshift(answered?.call ?? block)
    if (answered) round.results.unshift(answered.result)
  }
  return rounds.flatMap(({ said, results }) => [
    { ...message, content: said },
    { ...message, role: 'user' as const, content: results },
  ])
}

function withSendableContent(message: UnifiedMessage, rules: WireRules): UnifiedMessage {
  if (typeof message.content === 'string') return message
  const content = message.content.flatMap((block): ContentBlock[] => {
    switch (block.type) {
      case 'text':
        return block.text.trim() ? [block] : []
      case 'image':
        return [toSendableImage(block)]
      case 'thinking':
        return (block.thinking || block.encryptedContent) && (rules.takesThinking?.(block) ?? true)
          ? [block]
          : []
      case 'tool_result':
        return [{ ...block, content: toSendableResult(block.content) }]
      default:
        return [block]
    }
  })
  // An answer cannot end in its reasoning.
  const end = content.findLastIndex(({ type }) => type !== 'thinking') + 1
  return { ...message, content: content.slice(0, end) }
}

function toSendableResult(content: ToolResultBlock['content']): ToolResultBlock['content'] {
  if (typeof content === 'string') return content
  return content
    .map((part) => (part.type === 'image' ? toSendableImage(part) : part))
    .filter((part) => part.type !== 'text' || part.text.trim())
}

/** Where a message between them was left out, two turns of one side meet; some servers refuse that. */
function joinNeighbours(turns: UnifiedMessage[]): UnifiedMessage[] {
  const joined: UnifiedMessage[] = []
  for (const turn of turns) {
    const last = joined.at(-1)
    if (last?.role !== turn.role || holdsResults(last) || holdsResults(turn)) joined.push(turn)
    else joined[joined.length - 1] = { ...last, content: joinContent(last.content, turn.content) }
  }
  return joined
}

function joinContent(first: UnifiedMessage['content'], second: UnifiedMessage['content']) {
  if (typeof first === 'string' && typeof second === 'string') return `${first}\n\n${second}`
  return [first, second].flatMap((content): ContentBlock[] =>
    typeof content === 'string' ? [{ type: 'text', text: content }] : content,
  )
}

const holdsResults = ({ content }: UnifiedMessage) =>
  typeof content !== 'string' && content.some(({ type }) => type === 'tool_result')

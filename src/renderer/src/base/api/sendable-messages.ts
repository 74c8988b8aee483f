/**
 * A conversation as every model server accepts it. Stopped and failed turns leave behind what the servers
 * refuse, and since each request repeats the whole conversation, one such block would refuse them all.
 */
import type { ContentBlock, ThinkingBlock, ToolResultBlock, UnifiedMessage } from './messages.ts'
import { isRefused } from './refused-reasoning.ts'
import { refusesAdjacentTurns } from './refused-turns.ts'
import { toSendableImage } from './sendable-images.ts'
import { splitSubAgentHeader } from './sub-agent-header.ts'
import { pairToolCalls, type ToolCallPair } from './tool-call-pairs.ts'

export interface WireRules {
  /** Whether this server takes the block back. */
  takesThinking?(block: ThinkingBlock): boolean
  /** Ids that another server chose may hold characters, or have a length, that this one refuses. */
  toolCallId?(id: string): string
  /** An answer with more calls goes out as several. */
  callsPerMessage?: number
}

/**
 * Leaves out system messages, blank texts and tool calls without a result. Where a whole message was left
 * out, the two turns of one side that meet become one: some servers insist on alternating turns.
 */
export function toSendableMessages(messages: UnifiedMessage[], rules: WireRules = {}): UnifiedMessage[] {
  const spoken = messages.filter(({ role }) => role !== 'system')
  const calls = matchCalls(spoken, rules)
  const sendable: UnifiedMessage[] = []
  let isBehindGap = false
  for (const message of spoken) {
    const turns = splitRounds(message, calls, spoken, rules)
      .map((turn) => withSendableContent(turn, rules))
      .filter(({ content }) => (typeof content === 'string' ? content.trim() : content.length))
    for (const turn of turns) {
      const last = sendable.at(-1)
      const isJoined = isBehindGap || refusesAdjacentTurns()
      if (isJoined && last?.role === turn.role && !holdsResults(last) && !holdsResults(turn))
        sendable[sendable.length - 1] = { ...last, content: joinContent(last.content, turn.content) }
      else sendable.push(turn)
      isBehindGap = false
    }
    if (!turns.length) isBehindGap = true
  }
  return sendable
}

/** The answered calls, as this server takes them. */
function matchCalls(messages: UnifiedMessage[], rules: WireRules): Map<ContentBlock, ToolCallPair> {
  const usedIds = new Set<string>()
  return new Map(
    pairToolCalls(messages).map(({ call, result, answeredAt }) => {
      let id = rules.toolCallId?.(call.id) ?? call.id
      while (usedIds.has(id)) id += '_'
      usedIds.add(id)
      const name = call.name.replace(/[^\w-]/g, '_').slice(0, 64) || 'unknown'
      return [call, { call: { ...call, id, name }, result: { ...result, toolUseId: id }, answeredAt }]
    }),
  )
}

/**
 * A stored turn holds all its rounds in one message. Sent like that, the model would read its answer before
 * the results that it answers, and a long turn has more calls than servers take in one message (OpenAI: 128).
 * So it goes out as the rounds that it was, each with its results behind it.
 */
function splitRounds(
  message: UnifiedMessage,
  calls: Map<ContentBlock, ToolCallPair>,
  messages: UnifiedMessage[],
  { callsPerMessage = Infinity }: WireRules,
): UnifiedMessage[] {
  if (typeof message.content === 'string') return [message]
  const rounds: { answeredAt: number; said: ContentBlock[]; results: ContentBlock[] }[] = []
  let said: ContentBlock[] = []
  for (const block of message.content) {
    const answered = calls.get(block)
    if (answered) {
      const { call, result, answeredAt } = answered
      let round = rounds.at(-1)
      if (round?.answeredAt !== answeredAt || round.results.length >= callsPerMessage) {
        round = { answeredAt, said: [], results: [] }
        rounds.push(round)
      }
      round.said.push(...said, call)
      round.results.push(result)
      said = []
    } else if (block.type !== 'tool_use' && block.type !== 'tool_result') said.push(block)
  }

  // What follows the last call answers its results, unless the turn still goes on behind them.
  const last = rounds.at(-1)
  if (last && messages[last.answeredAt + 1]?.role !== 'user') last.said.push(...said.splice(0))
  return [
    ...rounds.flatMap(({ said, results }) => [
      { ...message, content: said },
      { ...message, role: 'user' as const, content: results },
    ]),
    { ...message, content: said },
  ]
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
        return isSendableThinking(block, rules) ? [block] : []
      case 'failure':
        return []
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

const isSendableThinking = (block: ThinkingBlock, { takesThinking }: WireRules) =>
  Boolean(block.thinking || block.encryptedContent) && !isRefused(block) && (takesThinking?.(block) ?? true)

function toSendableResult(content: ToolResultBlock['content']): ToolResultBlock['content'] {
  if (typeof content === 'string') return splitSubAgentHeader(content).body
  const parts = content
    .map((part) => (part.type === 'image' ? toSendableImage(part) : part))
    .filter((part) => part.type !== 'text' || part.text.trim())
  // Some servers refuse a list without entries.
  return parts.length ? parts : ''
}

function joinContent(first: UnifiedMessage['content'], second: UnifiedMessage['content']) {
  if (typeof first === 'string' && typeof second === 'string') return `${first}\n\n${second}`
  return [first, second].flatMap((content): ContentBlock[] =>
    typeof content === 'string' ? [{ type: 'text', text: content }] : content,
  )
}

const holdsResults = ({ content }: UnifiedMessage) =>
  typeof content !== 'string' && content.some(({ type }) => type === 'tool_result')

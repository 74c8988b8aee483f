/**
 * A conversation as every model server accepts it. Stopped and failed turns leave behind what the servers
 * refuse, and since each request repeats the whole conversation, one such block would refuse them all.
 */
import { contextOf } from './context.ts'
import { leaveOutFiltered } from './filtered-turns.ts'
import { tellHalfAnswers } from './half-answers.ts'
import {
  blocksOf,
  type ContentBlock,
  type ThinkingBlock,
  type ToolResultBlock,
  type ToolUseBlock,
  type UnifiedMessage,
} from './messages.ts'
import type { ProviderConfig } from './provider.ts'
import { type Refusals, STRICT_TURNS } from './refusals.ts'
import { partIntoRounds } from './rounds.ts'
import { toSendableImage } from './sendable-images.ts'
import { splitSubAgentHeader } from './sub-agent-header.ts'
import { pairToolCalls } from './tool-call-pairs.ts'

export interface WireRules {
  /** The service and the model that get the messages. Without it they go out as any server takes them. */
  to?: Pick<ProviderConfig, 'providerId' | 'model'>
  refusals?: Refusals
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
  const { refusals = NONE } = rules
  const { wishes } = refusals
  const isStrict = wishes.has(STRICT_TURNS)
  const spoken = tellHalfAnswers(contextOf(leaveOutFiltered(messages))).filter(
    ({ role }) => role !== 'system',
  )
  const sendable: UnifiedMessage[] = []
  let isBehindGap = false
  for (const round of nameCalls(partIntoRounds(spoken, rules.callsPerMessage), rules, refusals)) {
    const turn = withSendableContent(round, rules, refusals)
    const { content } = turn
    if (typeof content === 'string' ? !content.trim() : !content.length) {
      isBehindGap = true
      continue
    }
    const last = sendable.at(-1)
    const isJoined = isBehindGap || isStrict
    const isQuestion = turn.role === 'user' && !holdsResults(turn)
    if (isJoined && last?.role === turn.role && !holdsResults(last) && !holdsResults(turn))
      sendable[sendable.length - 1] = { ...last, content: joinContent(last.content, content) }
    else if (isQuestion && last && holdsResults(last) && isStrict)
      sendable.push({ ...last, role: 'assistant', content: NO_ANSWER }, turn)
    else sendable.push(turn)
    isBehindGap = false
  }
  const [first] = sendable
  // A job may report into a chat that was just cleared, and several servers take the first word from the user alone.
  if (first?.role === 'assistant') sendable.unshift({ ...first, role: 'user', content: NO_QUESTION })
  return wishes.get('reasoning_content') === 'in' ? sendable.map(withThought) : sendable
}

const NONE: Refusals = { question: '', wishes: new Map(), blocks: new Set() }

/** Fields that services attach to their calls. Once one of them is refused, none is sent. */
const ATTACHED = ['reasoning_details', 'thought_signature', 'extra_content']

const NO_QUESTION = '[You begin]'

const NO_ANSWER = '[Stopped here]'

/** The calls with ids and names that this server takes. */
function nameCalls(
  rounds: UnifiedMessage[],
  { toolCallId }: WireRules,
  { wishes }: Refusals,
): UnifiedMessage[] {
  const usedIds = new Set<string>()
  const named = new Map<ContentBlock, ContentBlock>()
  for (const { call, result } of pairToolCalls(rounds)) {
    let id = wishes.has(STRICT_TURNS)
      ? String(usedIds.size).padStart(9, '0')
      : (toolCallId?.(call.id) ?? call.id)
    while (usedIds.has(id)) id += '_'
    usedIds.add(id)
    const name = call.name.replace(/[^\w-]/g, '_').slice(0, 64) || 'unknown'
    named.set(call, { ...call, id, name }).set(result, { ...result, toolUseId: id })
  }
  return rounds.map((round) =>
    typeof round.content === 'string'
      ? round
      : { ...round, content: round.content.map((block) => named.get(block) ?? block) },
  )
}

function withSendableContent(
  message: UnifiedMessage,
  { to, takesThinking }: WireRules,
  { blocks: refused, wishes }: Refusals,
): UnifiedMessage {
  if (typeof message.content === 'string') return message
  // An answer that does not name its service is one of this run, or an old one.
  const isFromService = !message.providerId || message.providerId === to?.providerId
  const isFromModel = isFromService && (!message.modelId || message.modelId === to?.model)
  const takesAttached = isFromModel && !ATTACHED.some((name) => wishes.get(name) === 'out')
  const takesPhase = isFromModel && wishes.get('phase') !== 'out'
  const content = message.content.flatMap((block): ContentBlock[] => {
    switch (block.type) {
      case 'text':
        if (!block.text.trim()) return []
        return [block.phase && !takesPhase ? { type: 'text', text: block.text } : block]
      case 'image':
        return [toSendableImage(block, refused)]
      case 'thinking': {
        const thought = isFromService ? block : withoutSeal(block)
        const isTaken = (thought.thinking || thought.encryptedContent) && !refused.has(block)
        return isTaken && (takesThinking?.(thought) ?? true) ? [thought] : []
      }
      case 'tool_use':
        return [takesAttached ? block : withoutAttached(block)]
      case 'reminder':
        return block.text ? [{ type: 'text', text: block.text }] : []
      case 'failure':
      case 'cut_off':
        return []
      case 'tool_result':
        return [{ ...block, content: toSendableResult(block.content, refused) }]
      default:
        return [block]
    }
  })
  // An answer cannot end in its reasoning.
  const end = content.findLastIndex(({ type }) => type !== 'thinking') + 1
  return { ...message, content: content.slice(0, end) }
}

/** An empty text would count as no thought. */
const NO_THOUGHT: ThinkingBlock = { type: 'thinking', thinking: ' ' }

function withThought(message: UnifiedMessage): UnifiedMessage {
  const { role, content } = message
  if (role !== 'assistant' || blocksOf(message).some(({ type }) => type === 'thinking')) return message
  const said: ContentBlock[] = typeof content === 'string' ? [{ type: 'text', text: content }] : content
  return { ...message, content: [NO_THOUGHT, ...said] }
}

/** Signatures and other fields that came with a thought or a call: other services refuse them, or cannot use them. */
const withoutSeal = ({ thinking }: ThinkingBlock): ThinkingBlock => ({ type: 'thinking', thinking })
const withoutAttached = ({ attached: _foreign, ...call }: ToolUseBlock): ToolUseBlock => call

function toSendableResult(
  content: ToolResultBlock['content'],
  refused: Refusals['blocks'],
): ToolResultBlock['content'] {
  if (typeof content === 'string') return splitSubAgentHeader(content).body
  const parts = content
    .map((part) => (part.type === 'image' ? toSendableImage(part, refused) : part))
    .filter((part) => part.type !== 'text' || part.text.trim())
  // Some servers refuse a result that is an empty list.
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

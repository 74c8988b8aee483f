/** Puts the summary of a conversation that grew too long into its place. All that it sums up stays where it is. */
import { nanoid } from 'nanoid'
import { blocksOf, type ContentBlock, type UnifiedMessage } from '../../base/api/messages.ts'
import { isToolResults } from './transcript.ts'

/**
 * `next` is the first round behind the summary, as the model knows it. The conversation has one answer for all rounds of a
 * run, which is therefore split in front of `next`. The second part becomes a message of its own, with the token counts of
 * the whole.
 */
export function insertSummary(
  messages: UnifiedMessage[],
  summary: UnifiedMessage,
  next: UnifiedMessage,
): UnifiedMessage[] {
  const [call] = findCalls(blocksOf(next))
  const holdsNext = (message: UnifiedMessage) =>
    call ? findCalls(blocksOf(message)).includes(call) : message.id === next.id
  const index = messages.findLastIndex(holdsNext)
  const answer = messages[index]
  if (!answer) return messages

  const blocks = blocksOf(answer)
  const end = call
    ? blocks.findIndex((block) => block.type === 'tool_use' && block.id === call)
    : blocks.length
  const cut = blocks.slice(0, end).findLastIndex(({ type }) => type === 'tool_use') + 1
  if (!cut) return messages.toSpliced(index, 0, summary)

  const { state: _goesOn, ...ended } = answer
  const before = { ...ended, content: blocks.slice(0, cut), usage: NOTHING }
  const earlier = findCalls(before.content)
  const isEarlier = (message: UnifiedMessage) =>
    isToolResults(message) &&
    blocksOf(message).every((block) => block.type === 'tool_result' && earlier.includes(block.toolUseId))
  const behind = messages.slice(index + 1)
  const results = behind.filter(isEarlier)
  return [
    ...messages.slice(0, index),
    before,
    ...results,
    summary,
    { ...answer, id: nanoid(), content: blocks.slice(cut) },
    ...behind.filter((message) => !results.includes(message)),
  ]
}

const NOTHING = { inputTokens: 0, outputTokens: 0 }

const findCalls = (blocks: ContentBlock[]): string[] =>
  blocks.flatMap((block) => (block.type === 'tool_use' ? block.id : []))

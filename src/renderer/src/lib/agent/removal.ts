/** What is removed from a conversation to make way for another answer, and what remains of it. */
import { blocksOf, type ContentBlock, type UnifiedMessage } from '../../base/api/messages.ts'
import { wasNotRun } from '../../stores/chat/call-endings.ts'
import { isToolResults } from '../../stores/chat/transcript.ts'

/** Messages by their ids, each with what remains of it. */
export type Removal = ReadonlyMap<string, UnifiedMessage | undefined>

/**
 * Removes whole messages, but not those that scheduled jobs have brought meanwhile: they are no part of the answer, and are
 * kept nowhere else.
 */
export const removalOf = (messages: UnifiedMessage[]): Removal =>
  new Map(messages.flatMap(({ id, source }) => (source === 'job' ? [] : [[id, undefined]])))

/**
 * What to remove behind a question that is answered again. If its answer has failed or was cut off, the steps stay done, and
 * the next answer goes on from the last of them. An answer that came to its end, or has done nothing, is removed whole.
 */
export function removalBehindSteps(messages: UnifiedMessage[]): Removal {
  const notRun = new Set(
    messages
      .flatMap(blocksOf)
      .flatMap((block) => (block.type === 'tool_result' && wasNotRun(block) ? block.toolUseId : [])),
  )
  const findLastStep = (message: UnifiedMessage) =>
    blocksOf(message).findLastIndex((block) => block.type === 'tool_use' && !notRun.has(block.id))
  const at = messages.findLastIndex((message) => findLastStep(message) >= 0)
  const stepped = messages[at]
  if (!stepped || !wasCutShort(messages)) return removalOf(messages)
  const remaining = { ...stepped, content: blocksOf(stepped).slice(0, findLastStep(stepped) + 1) }
  const behind = messages.slice(at + 1).filter((message) => !isToolResults(message))
  return new Map([...removalOf(behind), [stepped.id, remaining]])
}

/**
 * Whether the last answer did not come to its end. It says so itself; in older conversations only the result of a stopped
 * call does.
 */
function wasCutShort(messages: UnifiedMessage[]): boolean {
  const at = messages.findLastIndex((message) => message.role === 'assistant' && hasBegun(message))
  const [answer, ...later] = messages.slice(at)
  const wasStopped = (block: ContentBlock) =>
    block.type === 'tool_result' && block.failure?.reason === 'stopped'
  const isCutOff = (block: ContentBlock) =>
    isRemark(block) && !(block.type === 'cut_off' && block.reason === 'team')
  return answer !== undefined && (blocksOf(answer).some(isCutOff) || later.flatMap(blocksOf).some(wasStopped))
}

/** Whether an answer holds more than a remark on why there is none. True for all other messages. */
export const hasBegun = ({ role, content }: UnifiedMessage) =>
  role !== 'assistant' ||
  (typeof content === 'string'
    ? content !== ''
    : content.some((block) => (block.type === 'text' ? block.text : !isRemark(block))))

const isRemark = ({ type }: ContentBlock) => type === 'failure' || type === 'cut_off'

export const without = (messages: UnifiedMessage[], removal: Removal): UnifiedMessage[] =>
  messages.flatMap((message) => (removal.has(message.id) ? (removal.get(message.id) ?? []) : message))

/** The messages of which nothing remains. */
export const listRemoved = (messages: UnifiedMessage[], removal: Removal): UnifiedMessage[] =>
  messages.filter(({ id }) => removal.has(id) && !removal.get(id))

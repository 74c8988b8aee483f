/** What leaves a conversation for the sake of another answer, and what remains of it. */
import { blocksOf, type ContentBlock, type UnifiedMessage } from '../../base/api/messages.ts'
import { wasNotRun } from '../../stores/chat/call-endings.ts'
import { isToolResults } from '../../stores/chat/transcript.ts'

/** Messages by their ids, each with what remains of it. */
export type Removal = ReadonlyMap<string, UnifiedMessage | undefined>

/** But for what scheduled jobs have brought meanwhile: that answers nothing of it, and is nowhere else. */
export const removalOf = (messages: UnifiedMessage[]): Removal =>
  new Map(messages.flatMap(({ id, source }) => (source === 'job' ? [] : [[id, undefined]])))

/**
 * Of what followed a question. Where an answer has failed or was cut off, its steps stay done, and the next one goes on from
 * the last of them; where it came to its end, or has done nothing, another answer is wanted.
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

/** The last answer says itself why it did not come to its end. In older conversations a call that was stopped says it alone. */
function wasCutShort(messages: UnifiedMessage[]): boolean {
  const at = messages.findLastIndex((message) => message.role === 'assistant' && hasBegun(message))
  const [answer, ...later] = messages.slice(at)
  const wasStopped = (block: ContentBlock) =>
    block.type === 'tool_result' && block.failure?.reason === 'stopped'
  const isCutOff = (block: ContentBlock) =>
    isRemark(block) && !(block.type === 'cut_off' && block.reason === 'team')
  return answer !== undefined && (blocksOf(answer).some(isCutOff) || later.flatMap(blocksOf).some(wasStopped))
}

/** Of an answer: it has more than a remark on why there is none. */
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

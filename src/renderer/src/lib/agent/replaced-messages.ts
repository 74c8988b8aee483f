/**
 * What an answer to come takes the place of: an earlier answer to the same question, or a question in other words with
 * all that followed it. It stays, on the screen and on disk, until the new answer begins, and no model gets to read it.
 */
import { blocksOf, type ContentBlock, type UnifiedMessage } from '../../base/api/messages.ts'
import { isQuestion, isToolResults } from '../../stores/chat/transcript.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useTaskStore } from '../../stores/task-store.ts'
import { mergeUsage } from './usage.ts'

/** Messages by their ids, each with what remains of it. */
export type Replaced = ReadonlyMap<string, UnifiedMessage | undefined>

/** By the answer to come. In memory only: after a restart both are there. */
const replaced = new Map<string, Replaced>()

/** But for what scheduled jobs have brought meanwhile: that answers nothing of it, and is nowhere else. */
export const leaveWhole = (messages: UnifiedMessage[]): Replaced =>
  new Map(messages.flatMap(({ id, source }) => (source === 'job' ? [] : [[id, undefined]])))

/**
 * Of what followed a question. The steps of an answer that did not come to its end stay done, so the next one goes on
 * from the last of them; where it did, or has done nothing, another answer is wanted.
 */
export function leaveSteps(messages: UnifiedMessage[]): Replaced {
  const at = messages.findLastIndex((message) => findLastCall(message) >= 0)
  const stepped = messages[at]
  if (!stepped || !hasFailed(messages)) return leaveWhole(messages)
  const remaining = { ...stepped, content: blocksOf(stepped).slice(0, findLastCall(stepped) + 1) }
  const behind = messages.slice(at + 1).filter((message) => !isToolResults(message))
  return new Map([...leaveWhole(behind), [stepped.id, remaining]])
}

const findLastCall = (message: UnifiedMessage) =>
  blocksOf(message).findLastIndex(({ type }) => type === 'tool_use')

/** Also when the application ended in the middle of a call. */
function hasFailed(messages: UnifiedMessage[]): boolean {
  const answer = messages.findLast((message) => message.role === 'assistant' && hasBegun(message))
  const last = answer && blocksOf(answer).at(-1)
  if (last?.type === 'cut_off') return last.reason === 'rounds' || last.reason === 'interrupted'
  if (last?.type !== 'tool_use') return last?.type === 'failure'
  return !messages
    .flatMap(blocksOf)
    .some((block) => block.type === 'tool_result' && block.toolUseId === last.id)
}

export function replaceOnceBegun(sessionId: string, answerId: string, messages: Replaced): void {
  // An answer that has never begun leaves to the next one what it was to replace.
  const inherited = [...messages.keys()].flatMap((id) => [...(replaced.get(id) ?? [])])
  if (messages.size) replaced.set(answerId, new Map([...inherited, ...messages]))
  // With it goes at once why it has not: there may be many attempts until the network is back.
  const all = useChatStore.getState().getSessionMessages(sessionId)
  remove(sessionId, leaveWhole(all.slice(all.findLastIndex(hasBegun) + 1)))
}

const hasBegun = ({ role, content }: UnifiedMessage) =>
  role !== 'assistant' ||
  (typeof content === 'string'
    ? content !== ''
    : content.some((block) => (block.type === 'text' ? block.text : !isRemark(block))))

const isRemark = ({ type }: ContentBlock) => type === 'failure' || type === 'cut_off'

/** What the model answers: all but the answer itself and what that replaces. */
export function readConversation(sessionId: string, answerId: string): UnifiedMessage[] {
  const messages = useChatStore.getState().getSessionMessages(sessionId)
  return without(messages, new Map([...(replaced.get(answerId) ?? []), [answerId, undefined]]))
}

/** The tasks that go with what the answer replaces: it is to make its own. */
export const listReplacedTasks = (sessionId: string, answerId: string): string[] =>
  listTasks(useChatStore.getState().getSessionMessages(sessionId), replaced.get(answerId) ?? new Map())

function listTasks(messages: UnifiedMessage[], leaving: Replaced): string[] {
  const blocks = messages.filter(leavesWhole(leaving)).flatMap(blocksOf)
  const making = new Set(
    blocks.flatMap((block) => (block.type === 'tool_use' && block.name === 'TaskCreate' ? block.id : [])),
  )
  return blocks.flatMap((block) => {
    if (block.type !== 'tool_result' || !making.has(block.toolUseId)) return []
    return /"task_id":"([^"]+)"/.exec(String(block.content))?.[1] ?? []
  })
}

/** The first of it is about to be shown. */
export function beginAnswer(sessionId: string, answerId: string): void {
  const leaving = replaced.get(answerId)
  if (!leaving) return
  replaced.delete(answerId)
  remove(sessionId, leaving)
}

/** What was used for it stays counted, with the question. */
function remove(sessionId: string, leaving: Replaced): void {
  const { getSessionMessages, replaceSessionMessages } = useChatStore.getState()
  const before = getSessionMessages(sessionId)
  const messages = without(before, leaving)
  if (!leaving.size) return
  for (const taskId of listTasks(before, leaving)) useTaskStore.getState().deleteTask(taskId)
  const asked = messages.findLastIndex(isQuestion)
  const question = messages[asked]
  const usage = before
    .filter(leavesWhole(leaving))
    .reduce((sum, { usage }) => (usage ? mergeUsage(sum ?? NOTHING, usage) : sum), question?.usage)
  replaceSessionMessages(
    sessionId,
    question && usage ? messages.with(asked, { ...question, usage }) : messages,
  )
}

const leavesWhole =
  (leaving: Replaced) =>
  ({ id }: UnifiedMessage) =>
    leaving.has(id) && !leaving.get(id)

const NOTHING = { inputTokens: 0, outputTokens: 0 }

const without = (messages: UnifiedMessage[], leaving: Replaced): UnifiedMessage[] =>
  messages.flatMap((message) => (leaving.has(message.id) ? (leaving.get(message.id) ?? []) : message))

/**
 * The messages that a new answer replaces: an earlier answer to the same question, or a question that the user has reworded,
 * with all that followed it. They stay on the screen and on disk until the new answer begins, but no model reads them.
 */
import { isReplaced, isSummary } from '../../base/api/context.ts'
import { blocksOf, type UnifiedMessage } from '../../base/api/messages.ts'
import { findSession } from '../../stores/chat/state.ts'
import { isQuestion } from '../../stores/chat/transcript.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useTaskStore } from '../../stores/task-store.ts'
import { hasBegun, listRemoved, type Removal, removalOf, without } from './removal.ts'
import { listAtDesk, type Work } from './side.ts'
import { mergeUsage } from './usage.ts'

/**
 * What each new answer replaces, by its id, when a question is answered again. In memory only: if the new answer never
 * begins, the earlier one holds. A reworded question holds at once, so the messages that it replaces are marked as such,
 * also after a restart.
 */
const replaced = new Map<string, Removal>()

export function replaceOnceBegun({ session, side }: Work, answerId: string, removal: Removal): void {
  const { id: sessionId } = session
  // If the answer that is replaced here never began, the new one also replaces what that one was to replace.
  const inherited = [...removal.keys()].flatMap((id) => [...(replaced.get(id) ?? [])])
  if (removal.size) replaced.set(answerId, new Map([...inherited, ...removal]))
  // An answer that never began has left a remark on why. It goes at once, since there may be many attempts until the network
  // is back.
  const all = useChatStore.getState().getSessionMessages(sessionId)
  const blank = all.slice(all.findLastIndex(hasBegun) + 1)
  remove(sessionId, removalOf(side === 'chat' ? blank : listAtDesk(session, blank)))
}

/** The conversation that the model reads: without the answer itself, and without what that replaces. */
export function readConversation(sessionId: string, answerId: string): UnifiedMessage[] {
  const messages = useChatStore.getState().getSessionMessages(sessionId)
  return without(messages, new Map([...findUnread(messages, answerId), [answerId, undefined]]))
}

const findUnread = (messages: UnifiedMessage[], answerId: string): Removal =>
  new Map([...(replaced.get(answerId) ?? []), ...removalOf(messages.filter(isReplaced))])

/**
 * The ids of the tasks that were made in the messages that the answer replaces. They are removed too, since the new answer
 * makes its own.
 */
export function listReplacedTasks(sessionId: string, answerId: string): string[] {
  const messages = useChatStore.getState().getSessionMessages(sessionId)
  return listTasks(listRemoved(messages, findUnread(messages, answerId)))
}

/** The ids of the tasks that were made in these messages. */
function listTasks(messages: UnifiedMessage[]): string[] {
  const blocks = messages.flatMap(blocksOf)
  const making = new Set(
    blocks.flatMap((block) => (block.type === 'tool_use' && block.name === 'TaskCreate' ? block.id : [])),
  )
  return blocks.flatMap((block) => {
    if (block.type !== 'tool_result' || !making.has(block.toolUseId)) return []
    return /"task_id":"([^"]+)"/.exec(String(block.content))?.[1] ?? []
  })
}

/** Called when the first piece of the new answer is about to be shown. */
export function removeReplaced(sessionId: string, answerId: string): void {
  const session = findSession(useChatStore.getState(), sessionId)
  const messages = session ? listAtDesk(session, session.messages) : []
  const removal = [...(replaced.get(answerId) ?? []), ...removalOf(findEarlierWords(messages, answerId))]
  replaced.delete(answerId)
  remove(sessionId, new Map(removal))
}

/**
 * Messages that the user has reworded stand right before the question that replaces them, and go only with the answer to it:
 * a user who stops that answer and writes something else keeps them.
 */
function findEarlierWords(messages: UnifiedMessage[], answerId: string): UnifiedMessage[] {
  const answerAt = messages.findLastIndex(({ id }) => id === answerId)
  // `messages` are those at the desk, without the answers to a bot's chat.
  if (answerAt < 0) return []
  const before = messages.slice(0, messages.slice(0, answerAt).findLastIndex(isQuestion))
  // Between the replaced messages and their successor there may be a summary, with which the new answer has begun, and
  // results of jobs.
  const mayStandBetween = (message: UnifiedMessage) => isSummary(message) || message.source === 'job'
  const start = before.findLastIndex((message) => !isReplaced(message) && !mayStandBetween(message)) + 1
  return before.slice(start).filter(isReplaced)
}

function remove(sessionId: string, removal: Removal): void {
  if (!removal.size) return
  const { getSessionMessages, replaceSessionMessages } = useChatStore.getState()
  const before = getSessionMessages(sessionId)
  const removed = listRemoved(before, removal)
  for (const taskId of listTasks(removed)) useTaskStore.getState().deleteTask(taskId)
  replaceSessionMessages(sessionId, countWithQuestion(without(before, removal), removed))
}

const NOTHING = { inputTokens: 0, outputTokens: 0 }

/** Tokens that were used for removed messages stay counted, with the question that they answered. */
function countWithQuestion(messages: UnifiedMessage[], removed: UnifiedMessage[]): UnifiedMessage[] {
  const asked = messages.findLastIndex(isQuestion)
  const question = messages[asked]
  const usage = removed.reduce(
    (sum, { usage }) => (usage ? mergeUsage(sum ?? NOTHING, usage) : sum),
    question?.usage,
  )
  return question && usage ? messages.with(asked, { ...question, usage }) : messages
}

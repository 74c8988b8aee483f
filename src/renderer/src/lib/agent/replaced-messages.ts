/**
 * What an answer to come takes the place of: an earlier answer to the same question, or a question in other words with
 * all that followed it. It stays, on the screen and on disk, until the new answer begins, and no model gets to read it.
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
 * What is only to be answered anew, by the answer to come. In memory only: where that never begins, the earlier answer holds.
 * A question in other words holds at once, so what it replaces says so itself, also after a restart.
 */
const replaced = new Map<string, Removal>()

export function replaceOnceBegun({ session, side }: Work, answerId: string, removal: Removal): void {
  const { id: sessionId } = session
  // An answer that has never begun leaves to the next one what it was to replace.
  const inherited = [...removal.keys()].flatMap((id) => [...(replaced.get(id) ?? [])])
  if (removal.size) replaced.set(answerId, new Map([...inherited, ...removal]))
  // With it goes at once why it has not: there may be many attempts until the network is back.
  const all = useChatStore.getState().getSessionMessages(sessionId)
  const blank = all.slice(all.findLastIndex(hasBegun) + 1)
  remove(sessionId, removalOf(side === 'chat' ? blank : listAtDesk(session, blank)))
}

/** What the model answers: all but the answer itself and what that replaces. */
export function readConversation(sessionId: string, answerId: string): UnifiedMessage[] {
  const messages = useChatStore.getState().getSessionMessages(sessionId)
  return without(messages, new Map([...findUnread(messages, answerId), [answerId, undefined]]))
}

const findUnread = (messages: UnifiedMessage[], answerId: string): Removal =>
  new Map([...(replaced.get(answerId) ?? []), ...removalOf(messages.filter(isReplaced))])

/** The tasks that go with what the answer replaces: it is to make its own. */
export function listReplacedTasks(sessionId: string, answerId: string): string[] {
  const messages = useChatStore.getState().getSessionMessages(sessionId)
  return listTasks(listRemoved(messages, findUnread(messages, answerId)))
}

/** Those that were made in these messages. */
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

/** The first of it is about to be shown. */
export function removeReplaced(sessionId: string, answerId: string): void {
  const session = findSession(useChatStore.getState(), sessionId)
  const messages = session ? listAtDesk(session, session.messages) : []
  const removal = [...(replaced.get(answerId) ?? []), ...removalOf(findEarlierWords(messages, answerId))]
  replaced.delete(answerId)
  remove(sessionId, new Map(removal))
}

/**
 * What the user has put in other words stands right before these, and goes with the answer to them alone: whoever stops that
 * and writes something else keeps it.
 */
function findEarlierWords(messages: UnifiedMessage[], answerId: string): UnifiedMessage[] {
  const answerAt = messages.findLastIndex(({ id }) => id === answerId)
  // An answer to the chat of a bot is not among them.
  if (answerAt < 0) return []
  const before = messages.slice(0, messages.slice(0, answerAt).findLastIndex(isQuestion))
  // The new answer may have begun with a summary, and jobs bring their results at any time.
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

/** What was used for the removed ones stays counted, with the question that they answered. */
function countWithQuestion(messages: UnifiedMessage[], removed: UnifiedMessage[]): UnifiedMessage[] {
  const asked = messages.findLastIndex(isQuestion)
  const question = messages[asked]
  const usage = removed.reduce(
    (sum, { usage }) => (usage ? mergeUsage(sum ?? NOTHING, usage) : sum),
    question?.usage,
  )
  return question && usage ? messages.with(asked, { ...question, usage }) : messages
}

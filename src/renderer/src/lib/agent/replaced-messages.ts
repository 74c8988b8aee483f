/**
 * What an answer to come takes the place of: an earlier answer to the same question, or a question in other words with
 * all that followed it. It stays, on the screen and on disk, until the new answer begins, and no model gets to read it.
 */
import type { ContentBlock, UnifiedMessage } from '../../base/api/messages.ts'
import { useChatStore } from '../../stores/chat-store.ts'

/** By the answer to come. In memory only: after a restart both are there. */
const replaced = new Map<string, ReadonlySet<string>>()

export function replaceOnceBegun(sessionId: string, answerId: string, messages: UnifiedMessage[]): void {
  // An answer that has never begun leaves to the next one what it was to replace.
  const ids = messages.flatMap(({ id }) => [id, ...(replaced.get(id) ?? [])])
  if (!ids.length) return
  replaced.set(answerId, new Set(ids))
  // With it goes at once why it has not: there may be many attempts until the network is back.
  const { getSessionMessages, truncateMessagesFrom } = useChatStore.getState()
  truncateMessagesFrom(sessionId, getSessionMessages(sessionId).findLastIndex(hasBegun) + 1)
}

const hasBegun = ({ role, content }: UnifiedMessage) =>
  role !== 'assistant' ||
  (typeof content === 'string'
    ? content !== ''
    : content.some((block) => (block.type === 'text' ? block.text : !isRemark(block))))

const isRemark = ({ type }: ContentBlock) => type === 'failure' || type === 'cut_off'

/** What the model answers: all but the answer itself and what that replaces. */
export function readConversation(sessionId: string, answerId: string): UnifiedMessage[] {
  const leaving = replaced.get(answerId)
  const messages = useChatStore.getState().getSessionMessages(sessionId)
  return messages.filter(({ id }) => id !== answerId && !leaving?.has(id))
}

/** The first of it is about to be shown. */
export function beginAnswer(sessionId: string, answerId: string): void {
  const leaving = replaced.get(answerId)
  if (!leaving) return
  replaced.delete(answerId)
  const { getSessionMessages, replaceSessionMessages } = useChatStore.getState()
  const messages = getSessionMessages(sessionId).filter(({ id }) => !leaving.has(id))
  replaceSessionMessages(sessionId, messages)
}

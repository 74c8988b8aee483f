/*
 * Copies the reminder of the last question sent onto the stored message with the same id.
 */
import type { UnifiedMessage } from '../../base/api/messages.ts'
import { remind, reminderOf } from '../../base/api/reminders.ts'
import { drawCalmly } from '../../stores/calm-store.ts'
import { isQuestion } from '../../stores/chat/transcript.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { placeOf } from './prompt/written-beside.ts'
import type { Work } from './side.ts'

/** Stores the reminder that was sent with the last question, so that the next requests send the same. */
export function keepReminder({ session }: Work, sent: UnifiedMessage[]): void {
  const question = sent.findLast(isQuestion)
  const { text } = (question && reminderOf(question)) ?? {}
  const { getSessionMessages, updateMessage } = useChatStore.getState()
  const stored = getSessionMessages(session.id).findLast(({ id }) => id === question?.id)
  // An empty text is kept as well; only a missing one ends here, as does a question that the store
  // does not hold.
  if (!stored || text === undefined) return
  // The place goes along, since findLeftBehind resolves the paths of later calls by it.
  const { content } = remind(stored, { text, workedIn: placeOf(session) })
  drawCalmly(() => updateMessage(session.id, stored.id, { content }))
}

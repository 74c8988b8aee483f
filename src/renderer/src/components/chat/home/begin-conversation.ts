import type { ImageAttachment } from '../../../lib/agent/pending-messages.ts'
import { sendMessage } from '../../../lib/agent/send-message.ts'
import { findTurnModel } from '../../../lib/agent/turn.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import type { Delivery } from '../composer/use-composer.ts'

/**
 * Creates the conversation with its first message. While no model can answer, none is created, and the message stays in the
 * composer.
 */
export async function beginConversation(text: string, images: ImageAttachment[]): Promise<Delivery> {
  if (!(await findTurnModel())) return { isAccepted: false }
  const sessionId = useChatStore.getState().createSession(useUIStore.getState().mode)
  return { sessionId, isAccepted: await sendMessage(text, images, undefined, sessionId) }
}

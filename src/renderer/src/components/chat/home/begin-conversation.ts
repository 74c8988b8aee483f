import type { ImageAttachment } from '../../../lib/agent/pending-messages.ts'
import { sendMessage } from '../../../lib/agent/send-message.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import type { Delivery } from '../composer/use-composer.ts'

/** The first message makes the conversation, and is sent in it. */
export async function beginConversation(text: string, images: ImageAttachment[]): Promise<Delivery> {
  const sessionId = useChatStore.getState().createSession(useUIStore.getState().mode)
  return { sessionId, isAccepted: await sendMessage(text, images, undefined, sessionId) }
}

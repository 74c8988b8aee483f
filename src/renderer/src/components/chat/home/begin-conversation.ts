import type { ImageAttachment } from '../../../lib/agent/pending-messages.ts'
import { sendMessage } from '../../../lib/agent/send-message.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { setSessionFolder, type WorkingFolder } from '../../folder-dialog/working-folder.ts'
import type { Delivery } from '../composer/InputArea.tsx'

/** The first message makes the conversation, and is sent in it. */
export async function beginConversation(
  text: string,
  images: ImageAttachment[],
  folder?: WorkingFolder,
): Promise<Delivery> {
  const { mode, planMode, enterPlanMode, navigateToSession } = useUIStore.getState()
  const sessionId = useChatStore.getState().createSession(mode)
  // Another conversation leaves plan mode, but this one was promised that no file changes.
  if (planMode && mode !== 'chat') enterPlanMode()
  if (folder) setSessionFolder(sessionId, folder)
  navigateToSession()
  return { sessionId, isAccepted: await sendMessage(text, images, undefined, sessionId) }
}

import { useChatActions } from '../../hooks/use-chat-actions.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { Composer } from '../chat/Composer.tsx'
import { MessageList } from '../chat/MessageList.tsx'

export function ConversationPage() {
  const { sendMessage, stopStreaming } = useChatActions()
  const sessionId = useChatStore((state) => state.activeSessionId)
  const isStreaming = useChatStore((state) => state.streamingMessageId !== null)
  return (
    <main className="flex min-w-0 flex-1 flex-col">
      <MessageList key={sessionId} sessionId={sessionId} />
      <Composer sessionId={sessionId} isStreaming={isStreaming} onSend={sendMessage} onStop={stopStreaming} />
    </main>
  )
}

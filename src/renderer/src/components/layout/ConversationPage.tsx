import { AnimatePresence } from 'motion/react'
import { Suspense } from 'react'
import { sidePanels } from '../../features/side-panels.ts'
import { useChatActions } from '../../hooks/use-chat-actions.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { Composer } from '../chat/Composer.tsx'
import { MessageList } from '../chat/transcript/MessageList.tsx'
import { ErrorBoundary } from '../errors/ErrorBoundary.tsx'
import { PageErrorScreen } from '../errors/ErrorScreens.tsx'
import { PanelTransition } from '../motion/presets.tsx'
import { TopBar } from './TopBar.tsx'

export function ConversationPage() {
  return (
    <ErrorBoundary renderFallback={(error, reset) => <PageErrorScreen error={error} onReset={reset} />}>
      <div className="flex h-full">
        <Conversation />
        <SidePanels />
      </div>
    </ErrorBoundary>
  )
}

function Conversation() {
  const { sendMessage, stopStreaming } = useChatActions()
  const sessionId = useChatStore((state) => state.activeSessionId)
  const isStreaming = useChatStore((state) => state.streamingMessageId !== null)
  return (
    <main className="ui-conversation">
      <TopBar />
      <MessageList key={sessionId} sessionId={sessionId} />
      <Composer sessionId={sessionId} isStreaming={isStreaming} onSend={sendMessage} onStop={stopStreaming} />
    </main>
  )
}

function SidePanels() {
  const ui = useUIStore()
  // What an answer opens by itself must not push the text aside that is being read.
  const isStreaming = useChatStore((state) => state.streamingMessageId !== null)
  return (
    <AnimatePresence initial={false}>
      {sidePanels
        .filter(({ isOpen }) => isOpen(ui))
        .map(({ id, component: Panel }) => (
          <PanelTransition key={id} disabled={isStreaming && id !== 'right'} className="window-panel">
            <Suspense>
              <Panel />
            </Suspense>
          </PanelTransition>
        ))}
    </AnimatePresence>
  )
}

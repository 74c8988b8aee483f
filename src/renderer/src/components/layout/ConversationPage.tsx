/*
 * Puts the active conversation and the open side panels next to each other, inside one error
 * boundary. The id of the active session decides whether there is a conversation at all, while the
 * panels are drawn without one too. Both parts read the chat and UI stores by themselves, so a
 * change to the panels needs no redraw of the conversation. Only the message list is keyed by the
 * session: it starts afresh with another one, whereas the input area stays mounted.
 */
import { AnimatePresence } from 'motion/react'
import { useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { sidePanels } from '../../features/side-panels.ts'
import { useChatActions } from '../../hooks/use-chat-actions.ts'
import { useIsAtWork } from '../../hooks/use-is-at-work.ts'
import { shownTitle } from '../../stores/chat/shown-title.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { InputArea } from '../chat/composer/InputArea.tsx'
import { MessageList } from '../chat/transcript/MessageList.tsx'
import { PageBoundary } from '../errors/PageBoundary.tsx'
import { WorkingFolderDialog } from '../folder-dialog/WorkingFolderDialog.tsx'
import { chooseFolder } from '../folder-dialog/working-folder.ts'
import { PanelTransition } from '../motion/presets.tsx'
import { useComesWith } from '../motion/use-comes-with.ts'
import { PanelFocus } from './PanelFocus.tsx'
import { useRoom } from './room.ts'
import { TopBar } from './TopBar.tsx'

export function ConversationPage() {
  const sessionId = useChatStore((state) => state.activeSessionId)
  return (
    <PageBoundary>
      <div className="flex h-full">
        {sessionId && <Conversation sessionId={sessionId} />}
        <SidePanels />
      </div>
    </PageBoundary>
  )
}

function Conversation({ sessionId }: { sessionId: string }) {
  const { readPlaceAhead, sendMessage, stopStreaming } = useChatActions()
  // This tells of an answer in any session, since the store has one id for it. Whether the stop
  // button has something to do is asked for this session, by `isAtWork`.
  const isStreaming = useChatStore((state) => state.streamingMessageId !== null)
  const isAtWork = useIsAtWork(sessionId)
  const title = useChatStore((state) => shownTitle(state.getActiveSession()?.title ?? ''))
  const path = useChatStore((state) => state.getActiveSession()?.workingFolder)
  const sshConnectionId = useChatStore((state) => state.getActiveSession()?.sshConnectionId)
  // Without a path there is no folder, even if a connection is set.
  const folder = path ? { path, sshConnectionId } : undefined
  const usesFolder = useUIStore((state) => state.mode !== 'chat')
  const [isChoosing, setChoosing] = useState(false)
  // Set while drawing, so React starts over before the children are drawn. Without this, a dialog
  // that was open when the mode became `chat` would be open again on the way back.
  if (!usesFolder && isChoosing) setChoosing(false)
  return (
    <main aria-label={title} className="ui-conversation">
      <h1 className="sr-only">{title}</h1>
      <TopBar />
      <MessageList key={sessionId} sessionId={sessionId} />
      <div className="pb-4">
        <InputArea
          sessionId={sessionId}
          isStreaming={isStreaming}
          workingFolder={folder}
          onSelectFolder={usesFolder ? () => setChoosing(true) : undefined}
          onWrite={() => readPlaceAhead(sessionId)}
          onSend={async (text, images) => ({
            sessionId,
            isAccepted: await sendMessage(text, images, undefined, sessionId),
          })}
          onStop={isAtWork ? stopStreaming : undefined}
        />
      </div>
      {usesFolder && (
        <WorkingFolderDialog
          open={isChoosing}
          onOpenChange={setChoosing}
          chosen={folder}
          onChoose={chooseFolder}
        />
      )}
    </main>
  )
}

function SidePanels() {
  // The panels stand in the order of `sidePanels`, not in that of their opening. `filter` makes a
  // new array each time but keeps the same entries, which is what `useShallow` compares.
  const open = useUIStore(useShallow((ui) => sidePanels.filter(({ isOpen }) => isOpen(ui))))
  const comesAtOnce = useComesWith(
    useChatStore((state) => state.activeSessionId),
    open,
  )
  const over = useRoom(useShallow((room) => room.over))
  // A panel that an answer opens comes without its animation, which would keep moving the text that the user is reading.
  const isStreaming = useChatStore((state) => state.streamingMessageId !== null)
  // `AnimatePresence` has to stay mounted even with no panel open, since it keeps a removed panel
  // until that has moved out. `initial={false}` spares the panels that are open at the first
  // drawing their entrance.
  return (
    <AnimatePresence initial={false} custom={comesAtOnce}>
      {open.map(({ id, component: Panel }) => (
        <PanelTransition
          key={id}
          disabled={isStreaming && id !== 'right'}
          className="window-panel"
          data-over={over[id] || undefined}
          tabIndex={-1}
        >
          <PanelFocus />
          <Panel />
        </PanelTransition>
      ))}
    </AnimatePresence>
  )
}

/** What the keys of the window do with conversations. */
import { toast } from 'sonner'
import { copyConversation, handleExport } from '../../lib/session-export/export-session.ts'
import { texts } from '../../locales/texts.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { chooseMode } from '../layout/choose-mode.ts'
import { sessionOnScreen } from '../layout/session-on-screen.ts'
import { clearMessages } from '../session-list/delete-session.ts'
import { openSession, startConversation } from '../session-list/open-session.ts'
import { findNeighbour } from './find-neighbour.ts'

/**
 * Kept as a function, so that each call reads the store as it is at that moment.
 */
const chat = useChatStore.getState

/**
 * The next mode is worked out before the new conversation starts, from the mode the user is in
 * now: "chat" leads to "tavrin", every other mode to "chat".
 */
export function startInNextMode(): void {
  const next = useUIStore.getState().mode === 'chat' ? 'tavrin' : 'chat'
  startConversation()
  chooseMode(next)
  toast.success(texts.t('layout.newModeSession', { ns: 'layout', mode: texts.t(`mode.${next}`) }))
}

export async function duplicateSession(): Promise<void> {
  const session = sessionOnScreen()
  // When the messages can't be loaded there is no copy, and the user has been told why.
  if (!session || !(await chat().duplicateSession(session.id))) return
  toast.success(texts.t('layout.sessionDuplicated', { ns: 'layout' }))
}

/**
 * The session is fetched before the toggle, so the message names the opposite of its pinned: true
 * there gives "layout.unpinned".
 */
export function togglePin(): void {
  const session = sessionOnScreen()
  if (!session) return
  chat().togglePinSession(session.id)
  toast.success(texts.t(session.pinned ? 'layout.unpinned' : 'layout.pinned', { ns: 'layout' }))
}

export async function clearConversation(): Promise<void> {
  const session = sessionOnScreen()
  if (session) await clearMessages(session.id)
}

/**
 * A conversation without messages is passed over silently, and success is told only when
 * handleExport reports it.
 */
export async function exportConversation(): Promise<void> {
  const session = sessionOnScreen()
  if (!session?.messageCount || !(await handleExport(session.id))) return
  toast.success(texts.t('layout.exportedConversation', { ns: 'layout' }))
}

/**
 * Follows the same rule as exportConversation: no messages, no action, and no success message
 * unless the copy succeeded.
 */
export async function copyWholeConversation(): Promise<void> {
  const session = sessionOnScreen()
  if (!session?.messageCount || !(await copyConversation(session.id))) return
  toast.success(texts.t('layout.conversationCopied', { ns: 'layout' }))
}

/**
 * ArrowDown steps forward, and whatever other key this is bound to steps back. With no other
 * conversation to go to, findNeighbour returns undefined and nothing is opened.
 */
export function selectNeighbour({ key }: KeyboardEvent): void {
  const { sessions, activeSessionId } = chat()
  const next = findNeighbour(sessions, activeSessionId, key === 'ArrowDown' ? 1 : -1)
  if (next) openSession(next)
}

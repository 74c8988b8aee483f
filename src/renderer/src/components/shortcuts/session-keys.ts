/** What the keys of the window do with conversations. */
import { toast } from 'sonner'
import { endSessionWork } from '../../lib/agent/run-control.ts'
import { copyConversation, handleExport } from '../../lib/session-export/export-session.ts'
import { texts } from '../../locales/texts.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { confirm } from '../ui/confirm.ts'
import { findNeighbour } from './find-neighbour.ts'

const chat = useChatStore.getState

/** The home page leads to a new conversation. */
export const startConversation = () => useUIStore.getState().navigateToHome()

export function openSession(id: string): void {
  chat().setActiveSession(id)
  useUIStore.getState().navigateToSession()
}

export function startInNextMode(): void {
  const { mode, setMode } = useUIStore.getState()
  const next = mode === 'chat' ? 'tavrin' : 'chat'
  setMode(next)
  startConversation()
  toast.success(texts.t('layout.newModeSession', { ns: 'layout', mode: texts.t(`mode.${next}`) }))
}

export function duplicateSession(): void {
  const { activeSessionId } = chat()
  if (!activeSessionId) return
  void chat().duplicateSession(activeSessionId)
  toast.success(texts.t('layout.sessionDuplicated', { ns: 'layout' }))
}

export function togglePin(): void {
  const session = chat().getActiveSession()
  if (!session) return
  chat().togglePinSession(session.id)
  toast.success(texts.t(session.pinned ? 'layout.unpinned' : 'layout.pinned', { ns: 'layout' }))
}

export async function clearConversation(): Promise<void> {
  const session = chat().getActiveSession()
  if (!session) return
  const { id, messageCount: count } = session
  if (count > 0) {
    const title = texts.t('layout.clearConfirm', { ns: 'layout', count })
    if (!(await confirm({ title, variant: 'destructive' }))) return
  }
  endSessionWork(id)
  chat().clearSessionMessages(id)
  if (count > 0) toast.success(texts.t('layout.conversationCleared', { ns: 'layout' }))
}

export async function exportConversation(): Promise<void> {
  const session = chat().getActiveSession()
  if (!session?.messageCount || !(await handleExport(session.id))) return
  toast.success(texts.t('layout.exportedConversation', { ns: 'layout' }))
}

export async function copyWholeConversation(): Promise<void> {
  const session = chat().getActiveSession()
  if (!session?.messageCount || !(await copyConversation(session.id))) return
  toast.success(texts.t('layout.conversationCopied', { ns: 'layout' }))
}

export async function deleteAllSessions(): Promise<void> {
  // Those of bots stay.
  const find = () => chat().sessions.filter(({ pluginId }) => !pluginId)
  if (!find().length) return
  const title = texts.t('layout.deleteAllConfirm', { ns: 'layout', count: find().length })
  if (!(await confirm({ title, variant: 'destructive' }))) return
  const deleted = find()
  for (const { id } of deleted) endSessionWork(id)
  chat().clearAllSessions()
  toast.success(texts.t('layout.deletedSessions', { ns: 'layout', count: deleted.length }))
}

export function selectNeighbour({ key }: KeyboardEvent): void {
  const { sessions, activeSessionId } = chat()
  const next = findNeighbour(sessions, activeSessionId, key === 'ArrowDown' ? 1 : -1)
  if (next) openSession(next)
}

import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import { getPendingSessionMessages, replaceSessionPendingMessages } from '../../lib/agent/pending-messages.ts'
import { endSessionWork } from '../../lib/agent/run-control.ts'
import { hasActiveSessionRun, isAnsweringChat } from '../../lib/agent/runs.ts'
import { readWholeSession } from '../../lib/session-export/whole-session.ts'
import { texts } from '../../locales/texts.ts'
import { selectSessionList } from '../../stores/chat/session-list.ts'
import { shownTitle } from '../../stores/chat/shown-title.ts'
import { keepSideData } from '../../stores/chat/side-data.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { confirm } from '../ui/confirm.ts'
import { groupSessions } from './arrange-sessions.ts'
import { clearAtDesk } from './clear-at-desk.ts'
import { tellRunningWork } from './running-work.ts'

/** How long a deletion can be undone. The user is asked beforehand only when running work would be stopped. */
const UNDO_MS = 10_000

export const deleteSession = (sessionId: string) =>
  removeForAWhile(sessionId, 'sessionDeleted', useChatStore.getState().deleteSession)

export async function clearMessages(sessionId: string): Promise<void> {
  const chat = useChatStore.getState()
  if (findSession(chat, sessionId)?.pluginId === undefined)
    return removeForAWhile(sessionId, 'messagesCleared', chat.clearSessionMessages)
  const isAtWork = hasActiveSessionRun(sessionId) && !isAnsweringChat(sessionId)
  if (isAtWork && !(await mayStopWork(sessionId, 'messagesCleared'))) return
  const waiting = getPendingSessionMessages(sessionId).filter(({ source }) => source !== 'team')
  try {
    const bringBack = await clearAtDesk(sessionId)
    if (bringBack) tellRemoved('clearedAtDesk', bringBack)
  } catch (error) {
    replaceSessionPendingMessages(sessionId, [...waiting, ...getPendingSessionMessages(sessionId)])
    tellNotRemoved(sessionId, error)
  }
}

/**
 * Removes a conversation or its messages, and lets the user undo it for a while; only stopped work does not come back. If a
 * part can't be read, nothing is removed, since it could not be brought back.
 */
async function removeForAWhile(
  sessionId: string,
  done: 'sessionDeleted' | 'messagesCleared',
  remove: (sessionId: string) => void,
): Promise<void> {
  if (!(await mayStopWork(sessionId, done))) return
  // Messages that the user has written and no agent has read yet.
  const waiting = getPendingSessionMessages(sessionId).filter(({ source }) => source !== 'team')
  endSessionWork(sessionId)
  try {
    const session = await readWholeSession(sessionId)
    if (!session) return
    const bringBackSideData = await keepSideData(sessionId)
    const isBehind = useChatStore.getState().activeSessionId !== sessionId
    if (!isBehind && done === 'sessionDeleted') showNeighbour(sessionId)
    remove(sessionId)
    tellRemoved(done, () => {
      const chat = useChatStore.getState()
      const { externalChatId } = session
      const successor = chat.sessions.find(
        (other) => other.id !== sessionId && other.externalChatId === externalChatId,
      )
      // Somebody has written in the bot's chat after the deletion, which began a new conversation. A chat has only one, so
      // both are joined.
      if (externalChatId !== undefined && successor) {
        const since = chat.getSessionMessages(successor.id)
        return chat.replaceSessionMessages(successor.id, [...session.messages, ...since])
      }
      // A conversation that was only cleared still exists, and may have new messages, which stay behind the restored ones.
      if (findSession(chat, sessionId)) {
        const since = chat.getSessionMessages(sessionId)
        chat.replaceSessionMessages(sessionId, [...session.messages, ...since])
        chat.updateSessionTitle(sessionId, session.title)
        if (session.holdsChat) chat.noteChat(sessionId)
      } else chat.restoreSession(session, isBehind)
      bringBackSideData()
      const waitingSince = getPendingSessionMessages(sessionId)
      replaceSessionPendingMessages(sessionId, [...waiting, ...waitingSince])
    })
  } catch (error) {
    replaceSessionPendingMessages(sessionId, waiting)
    tellNotRemoved(sessionId, error)
  }
}

function tellRemoved(
  done: 'sessionDeleted' | 'messagesCleared' | 'clearedAtDesk',
  bringBack: () => void,
): void {
  toast.success(texts.t(`sidebar_toast.${done}`, { ns: 'layout' }), {
    duration: UNDO_MS,
    action: { label: texts.t('action.undo'), onClick: bringBack },
  })
}

function tellNotRemoved(sessionId: string, error: unknown): void {
  const title = shownTitle(findSession(useChatStore.getState(), sessionId)?.title ?? '')
  const message = texts.t('sessionFiles.notDeleted', { ns: 'layout', title })
  toast.error(message, { description: errorMessage(error) })
}

/** Asks before running work is stopped, which can't be taken back like messages. */
async function mayStopWork(sessionId: string, done: 'sessionDeleted' | 'messagesCleared'): Promise<boolean> {
  const work = tellRunningWork(sessionId)
  if (!work.length) return true
  const isDeletion = done === 'sessionDeleted'
  return confirm({
    title: texts.t(`sidebar.${isDeletion ? 'deleteConversation' : 'clearMessages'}`, { ns: 'layout' }),
    description: texts.t('sidebar.willBeStopped', { ns: 'layout', work: work.join(', ') }),
    variant: 'destructive',
    confirmLabel: texts.t(`sidebar.${isDeletion ? 'stopAndDelete' : 'stopAndClear'}`, { ns: 'layout' }),
  })
}

/** When the conversation on screen is deleted, its neighbour in the list takes its place. */
function showNeighbour(sessionId: string): void {
  const chat = useChatStore.getState()
  const listed = groupSessions(selectSessionList(chat)).flatMap(({ sessions }) => sessions)
  const index = listed.findIndex(({ id }) => id === sessionId)
  const next = listed[index + 1] ?? listed[index - 1]
  if (next) chat.setActiveSession(next.id)
}

/** Deletes all conversations but those of bots. */
export async function deleteAllSessions(): Promise<void> {
  const find = () => useChatStore.getState().sessions.filter(({ pluginId }) => !pluginId)
  if (!find().length) return
  const title = texts.t('layout.deleteAllConfirm', { ns: 'layout', count: find().length })
  if (!(await confirm({ title, variant: 'destructive', confirmLabel: texts.t('action.delete') }))) return
  const deleted = find()
  for (const { id } of deleted) endSessionWork(id)
  useChatStore.getState().clearAllSessions()
  toast.success(texts.t('layout.deletedSessions', { ns: 'layout', count: deleted.length }))
}

/** What an end of the application would cut off or lose, anywhere in this window. */
import { listKept } from '../../hooks/use-kept-state.ts'
import type { enUpdates } from '../../locales/en/updates.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { isFullyLoaded } from '../../stores/chat/session.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useSshStore } from '../../stores/ssh-store.ts'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { useOpenFiles } from '../preview/open-files.ts'
import { isMemoryEdited } from '../settings/memory/use-memory-file.ts'
import { endsWithPage } from './ends-with-page.ts'

export type Work = keyof typeof enUpdates.work

/**
 * The type demands a look for every kind of work except `typing`, which `nameWork` in restart.ts
 * adds itself, and only when the looks have found nothing.
 */
const looks: Record<Exclude<Work, 'typing'>, () => boolean> = {
  ...endsWithPage,
  command: () =>
    Object.values(useAgentStore.getState().backgroundProcesses).some(({ status }) => status === 'running'),
  // An upload counts in any stage but these three, so a stage that is added later counts as work
  // until it is listed here.
  transfer: () =>
    Object.values(useSshStore.getState().uploadTasks).some(
      ({ stage }) => !['done', 'error', 'canceled'].includes(stage),
    ),
  // The texts of a translation are kept nowhere else.
  translation: () => {
    const { isTranslating, sourceText, translatedText } = useTranslateStore.getState()
    // One visible character in either text is enough; spaces and line breaks alone are not worth
    // keeping.
    return isTranslating || /\S/.test(sourceText + translatedText)
  },
  message: () => listKept('edited ').some(isMessageThere),
  file: () => Object.values(useOpenFiles.getState()).some(({ isModified }) => isModified) || isMemoryEdited(),
  dialog: () => document.querySelector('[role=dialog], [role=alertdialog]') !== null,
}

/** An edit counts only while the message that it changes is still there. */
function isMessageThere(name: string): boolean {
  // A name such as "edited s1 m7" gives the session "s1" and the message "m7", so neither id may
  // contain a space.
  const [, sessionId = '', messageId] = name.split(' ')
  const session = findSession(useChatStore.getState(), sessionId)
  // A message missing from a session that is not fully loaded may still exist, so its edit counts.
  // Once the session is gone, it does not.
  return (
    session !== undefined && (!isFullyLoaded(session) || session.messages.some(({ id }) => id === messageId))
  )
}

/**
 * The array is new at each call, so `nameWork` may push to it.
 */
export const findWork = (): Work[] =>
  Object.entries(looks).flatMap(([work, isUnderWay]) => (isUnderWay() ? [work as Work] : []))

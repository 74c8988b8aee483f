import { findWaitingSessions } from '../../hooks/waiting-sessions.ts'
import { tellOutside } from '../../lib/agent/desktop-notice.ts'
import { texts } from '../../locales/texts.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { titleForNotice } from '../../stores/chat/shown-title.ts'
import { findSession } from '../../stores/chat/state.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useQuestionStore } from '../../stores/question-store.ts'

/** A question is announced only after this time, since some are answered before the user could look. */
const TOLD_AFTER_MS = 1000

/**
 * A start step: an agent that needs its user says so outside of the window as well. The window may be closed to the tray,
 * and the work would stand still there until somebody happens to look.
 */
export function callUser(): () => void {
  let known: string[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  const tell = () => {
    timer = undefined
    const waiting = findWaitingSessions()
    const sessionId = waiting.find((id) => !known.includes(id))
    known = waiting
    if (sessionId === undefined) return
    const title = titleForNotice(findSession(useChatStore.getState(), sessionId))
    void tellOutside('Zenthari', texts.t('agentWaits', { ns: 'notices', title }))
  }
  const look = () => {
    const waiting = findWaitingSessions()
    known = known.filter((id) => waiting.includes(id))
    if (waiting.some((id) => !known.includes(id))) timer ??= setTimeout(tell, TOLD_AFTER_MS)
  }
  const stops = [useAgentStore.subscribe(look), useQuestionStore.subscribe(look)]
  return () => {
    clearTimeout(timer)
    for (const stop of stops) stop()
  }
}

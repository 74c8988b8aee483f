/** Tells the user how a run has ended who has gone on to something else meanwhile. */
import { texts } from '../../locales/texts.ts'
import { useAgentStore } from '../../stores/agent-store.ts'

/** In a pause, since the browser takes milliseconds to say what it allows. */
export function allowNotices(): void {
  // Tests run without a browser.
  globalThis.requestIdleCallback?.(() => {
    if (Notification.permission !== 'default') return
    Notification.requestPermission().catch((error) => console.warn('[Notice] Not asked for:', error))
  })
}

/** Nothing of a run that the user has stopped. */
export function tellEnding(sessionId: string): void {
  if (globalThis.Notification?.permission !== 'granted' || document.hasFocus()) return
  const ending = useAgentStore.getState().runningSessions[sessionId]
  if (ending !== 'completed' && ending !== 'failed') return
  const body = texts.t(ending === 'failed' ? 'answerFailed' : 'agentFinished', { ns: 'notices' })
  new Notification('Zenthari', { body, silent: true })
}

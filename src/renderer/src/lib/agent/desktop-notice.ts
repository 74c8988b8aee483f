/** Tells the user outside of the window what has come of a run, when they have gone on to something else meanwhile. */
import icon from '../../../../../resources/icon.png'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { useAgentStore } from '../../stores/agent-store.ts'
import { hasTeamAtWork, useTeamStore } from '../../stores/team-store.ts'

/**
 * Asks the user to allow notices of the system. This waits for an idle moment, since the browser takes milliseconds to say
 * whether they are allowed.
 */
export function allowNotices(): void {
  // Tests run without a browser.
  globalThis.requestIdleCallback?.(() => {
    if (Notification.permission !== 'default') return
    Notification.requestPermission().catch((error) => console.warn('[Notice] Not asked for:', error))
  })
}

/** Says nothing after a run that the user has stopped, nor while a team goes on: its reports begin the next run. */
export function tellEnding(sessionId: string): void {
  const ending = useAgentStore.getState().runningSessions[sessionId]
  if (ending !== 'completed' && ending !== 'failed') return
  if (ending === 'completed' && hasTeamAtWork(useTeamStore.getState(), sessionId)) return
  void tellOutside(
    'Zenthari',
    texts.t(ending === 'failed' ? 'answerFailed' : 'agentFinished', { ns: 'notices' }),
  )
}

/** Longer texts are cut, since the window shows the whole. */
const LONGEST_BODY = 200

/**
 * Shows a notice of the system while the window is hidden or behind others. A click brings the window back, which shows the
 * same.
 */
export async function tellOutside(title: string, body: string): Promise<void> {
  if (globalThis.Notification?.permission !== 'granted') return
  try {
    if (document.hasFocus() && !(await ipcClient.invoke('MainWindow.isHidden'))) return
    // Without an icon, the notice would show that of the browser.
    const notice = new Notification(title, { body: body.slice(0, LONGEST_BODY), icon, silent: true })
    notice.onclick = () => void ipcClient.invoke('MainWindow.show')
  } catch (error) {
    console.warn('[Notice] It shows only in the window:', error)
  }
}

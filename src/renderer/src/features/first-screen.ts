/**
 * What the window opens with. It is drawn once, when all of this is here: a screen that fills bit by bit jumps, and each
 * of its drawings keeps the user waiting for the field in which they write.
 */
import { comesWithin } from '../base/wake-while-waiting.ts'
import { followActiveSession } from '../components/layout/follow-session.ts'
import { keepRoom } from '../components/layout/keep-room.ts'
import { findShownBefore, HOME } from '../components/layout/shown-before.ts'
import { useChatStore } from '../stores/chat-store.ts'
import { loadStores } from '../stores/load-stores.ts'
import { initProviderStore, useProviderStore } from '../stores/provider-store.ts'
import { useSettingsStore } from '../stores/settings-store.ts'
import { useUIStore } from '../stores/ui-store.ts'
import { untilLoaded } from '../stores/when-loaded.ts'
import { findOpenPage } from './pages.ts'
import { sidePanels } from './side-panels.ts'

/** After this time the window shows what there is: the host may have a damaged file to rescue. */
const LONGEST_WAIT_MS = 500

/** More than the session list has room for. */
const FIRST_SESSIONS = 100

let firstSessions: Promise<void> | undefined

export function loadFirstScreen(): Promise<unknown> {
  void loadStores()
  followActiveSession()
  keepRoom()
  initProviderStore()
  firstSessions = loadFirstSessions()
  const loading = [firstSessions, loadPage(), untilLoaded(useSettingsStore), untilLoaded(useProviderStore)]
  // Failures are reported elsewhere: where a store could not be read, or by the error screen of a view without its code.
  return comesWithin(Promise.allSettled(loading), LONGEST_WAIT_MS)
}

async function loadFirstSessions(): Promise<void> {
  const { loadFromDb, setActiveSession } = useChatStore.getState()
  const before = findShownBefore()
  if (!before || before === HOME) await loadFromDb(FIRST_SESSIONS)
  if (before === HOME) setActiveSession(null)
  else if (before) {
    setActiveSession(before)
    // The conversation that was on screen last may be older than the first `FIRST_SESSIONS`, so all are loaded.
    await loadFromDb()
  }
}

/**
 * A start step: loads the rest of the session list once the window is idle, since counting the messages of many years takes
 * a moment.
 */
export async function loadOtherSessions(): Promise<void> {
  await firstSessions
  if (useChatStore.getState().sessions.length < FIRST_SESSIONS) return
  await new Promise((resolve) => requestIdleCallback(resolve))
  await useChatStore.getState().loadFromDb()
}

/**
 * Fetches the code of the open page and panels while the conversation itself is still on its way. A panel beside it that
 * came later would push it aside.
 */
function loadPage(): Promise<unknown> {
  return new Promise((resolve) => {
    const stop = useChatStore.subscribe(({ _loaded }) => {
      if (!_loaded) return
      stop()
      const ui = useUIStore.getState()
      const views = [findOpenPage(ui), ...sidePanels.filter(({ isOpen }) => isOpen(ui))]
      resolve(Promise.all(views.map((view) => view?.component.preload?.())))
    })
  })
}

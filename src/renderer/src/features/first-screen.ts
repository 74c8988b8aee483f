/**
 * What the window opens with. It is drawn once, when all of this is here: a screen that fills bit by bit jumps, and each
 * of its drawings keeps the user waiting for the field in which they write.
 */
import { followActiveSession } from '../components/layout/follow-session.ts'
import { useChatStore } from '../stores/chat-store.ts'
import { loadStores } from '../stores/load-stores.ts'
import { initProviderStore, useProviderStore } from '../stores/provider-store.ts'
import { useSettingsStore } from '../stores/settings-store.ts'
import { useUIStore } from '../stores/ui-store.ts'
import { untilLoaded } from '../stores/when-loaded.ts'
import { findOpenPage } from './pages.ts'

/** Then the window shows what there is: the host may have a damaged file to rescue. */
const LONGEST_WAIT_MS = 500

export function loadFirstScreen(): Promise<unknown> {
  void loadStores()
  followActiveSession()
  initProviderStore()
  const loading = [
    useChatStore.getState().loadFromDb(),
    loadPage(),
    untilLoaded(useSettingsStore),
    untilLoaded(useProviderStore),
  ]
  // Who could not read something tells the user, and a page without its code shows that by itself.
  return Promise.race([
    Promise.allSettled(loading),
    new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT_MS)),
  ])
}

/** While the conversation itself is still on its way. */
function loadPage(): Promise<void> {
  return new Promise((resolve) => {
    const stop = useChatStore.subscribe(({ _loaded }) => {
      if (!_loaded) return
      stop()
      resolve(findOpenPage(useUIStore.getState())?.component.preload?.())
    })
  })
}

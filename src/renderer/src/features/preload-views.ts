import { pages } from './pages.ts'
import { panelTabs } from './panel-tabs.ts'
import { settingsPanels } from './settings-panels.ts'
import { sidePanels } from './side-panels.ts'

/**
 * Fetches the views that the frame of the window does without, so that none is waited for at its first use. Most windows
 * open on a conversation, the last of the pages: it comes while the host still looks for the conversations, and the
 * others one by one while there is nothing else to do.
 */
export function preloadViews(): () => void {
  const leave = new AbortController()
  const preload = async () => {
    for (const { component } of [...pages.toReversed(), ...sidePanels, ...panelTabs, ...settingsPanels]) {
      if (leave.signal.aborted) return
      await component.preload?.()
      await new Promise((resolve) => requestIdleCallback(resolve))
    }
  }
  // Whoever then opens the view is told as well, and by its own error screen.
  preload().catch((error) => console.warn('[App] A view could not be fetched ahead:', error))
  return () => leave.abort()
}

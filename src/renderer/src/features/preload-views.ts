import { folderSources } from './folder-sources.ts'
import { pages } from './pages.ts'
import { panelTabs } from './panel-tabs.ts'
import { settingsPanels } from './settings-panels.ts'
import { sidePanels } from './side-panels.ts'

/**
 * Fetches the views that the first screen does without, one by one while there is nothing else to do, so that none is
 * waited for at its first use. The last of the pages is that of a conversation, on which most windows open.
 */
export function preloadViews(): () => void {
  const leave = new AbortController()
  const preload = async () => {
    const views = [...pages.toReversed(), ...folderSources, ...sidePanels, ...panelTabs, ...settingsPanels]
    for (const { component } of views) {
      await new Promise((resolve) => requestIdleCallback(resolve))
      if (leave.signal.aborted) return
      await component.preload?.()
    }
  }
  // A failure is only logged: when the user opens such a view, its own error screen tells them.
  preload().catch((error) => console.warn('[App] A view could not be fetched ahead:', error))
  return () => leave.abort()
}

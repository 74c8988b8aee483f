import { findOpenPage } from '../../features/pages.ts'
import { type UIState, useUIStore } from '../../stores/ui-store.ts'
import { isNarrowWindow } from './use-narrow-window.ts'

/** The settings and their like close the list of conversations; whichever way the user comes back, it is there again. */
export function keepSessionList(): () => void {
  let wasOpen = useUIStore.getState().leftSidebarOpen
  return useUIStore.subscribe((now, before) => {
    if (hasList(before) && !hasList(now)) wasOpen = before.leftSidebarOpen
    if (!hasList(before) && hasList(now) && wasOpen && !isNarrowWindow()) now.setLeftSidebarOpen(true)
  })
}

function hasList(ui: UIState): boolean {
  const page = findOpenPage(ui)?.id
  return page === 'home' || page === 'conversation'
}

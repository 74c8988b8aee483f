/**
 * The conversation keeps 500 pixels. Where there is no room beside it, first the list of conversations and then the
 * panel at the right lie over it: closed at first, and closed again by a choice, a click beside them or Escape.
 */
import { useEffect, useSyncExternalStore } from 'react'
import { findOpenPage } from '../../features/pages.ts'
import { sidePanels } from '../../features/side-panels.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'

const ui = useUIStore.getState

const NARROW = '(width < 1000px)'

export const isNarrowWindow = () => matchMedia(NARROW).matches

/** Answers whether the list lies over the page. */
export function useNarrowWindow(): boolean {
  const hasPanel = useUIStore(
    (state) => findOpenPage(state)?.id === 'conversation' && sidePanels.some(({ isOpen }) => isOpen(state)),
  )
  const panelLiesOver = useMedia(NARROW)
  // Details take a quarter more than the panel with the tabs.
  const hasDetails = useUIStore((state) => state.detailPanelOpen)
  const isBelowFull = useMedia(hasDetails ? '(width < 1328px)' : '(width < 1280px)')
  const listLiesOver = panelLiesOver || (hasPanel && isBelowFull)
  const isListOpen = useUIStore((state) => state.leftSidebarOpen)
  const isPanelOpen = useUIStore((state) => state.rightPanelOpen)

  useEffect(() => {
    if (!listLiesOver) return
    const { leftSidebarOpen, setLeftSidebarOpen } = ui()
    setLeftSidebarOpen(false)
    return () => {
      // The settings and their like have closed it on their own account.
      const page = findOpenPage(ui())?.id
      if (page === 'home' || page === 'conversation') setLeftSidebarOpen(leftSidebarOpen)
    }
  }, [listLiesOver])

  useEffect(() => {
    if (!panelLiesOver) return
    const { rightPanelOpen, setRightPanelOpen } = ui()
    setRightPanelOpen(false)
    // Otherwise a conversation with tools would bring it along, and be hidden by it.
    const stop = useUIStore.subscribe(
      (now, before) => now.mode !== before.mode && now.rightPanelOpen && setRightPanelOpen(false),
    )
    return () => {
      stop()
      // What was opened meanwhile has its place now.
      setRightPanelOpen(rightPanelOpen || ui().rightPanelOpen)
    }
  }, [panelLiesOver])

  useEffect(() => {
    if (listLiesOver && isListOpen) return closeWhenLeft('.window-list', () => ui().setLeftSidebarOpen(false))
  }, [listLiesOver, isListOpen])
  useEffect(() => {
    if (panelLiesOver && isPanelOpen)
      return closeWhenLeft('.window-panel', () => ui().setRightPanelOpen(false))
  }, [panelLiesOver, isPanelOpen])
  useEffect(() => {
    if (panelLiesOver && hasDetails) return closeWhenLeft('.window-panel', () => ui().closeDetailPanel())
  }, [panelLiesOver, hasDetails])
  return listLiesOver
}

function closeWhenLeft(place: string, close: () => void): () => void {
  const onClick = ({ target }: MouseEvent) => {
    if (!(target instanceof Element)) return
    const isBeside = target.closest('.window-page') && !target.closest(place)
    // The conversation on screen is a choice too, though nothing changes by it.
    if (isBeside || target.closest('.window-list [aria-current]')) close()
  }
  const onKeyDown = (press: KeyboardEvent) => {
    if (press.key !== 'Escape' || press.defaultPrevented) return
    press.preventDefault()
    close()
  }
  // The click that has opened it is still on its way to the window.
  const timer = setTimeout(() => addEventListener('click', onClick))
  addEventListener('keydown', onKeyDown)
  const stops = [
    useChatStore.subscribe((now, before) => now.activeSessionId !== before.activeSessionId && close()),
    useUIStore.subscribe((now, before) => now.chatView !== before.chatView && close()),
  ]
  return () => {
    clearTimeout(timer)
    removeEventListener('click', onClick)
    removeEventListener('keydown', onKeyDown)
    for (const stop of stops) stop()
  }
}

function useMedia(query: string): boolean {
  const subscribe = (onChange: () => void) => {
    const media = matchMedia(query)
    media.addEventListener('change', onChange)
    return () => media.removeEventListener('change', onChange)
  }
  return useSyncExternalStore(subscribe, () => matchMedia(query).matches)
}

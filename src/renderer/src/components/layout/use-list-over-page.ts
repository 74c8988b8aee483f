/**
 * The conversation keeps 500 pixels. Where there is no room for the list beside it, the list lies over the page: closed
 * at first, and closed again by a choice in it, a click beside it or Escape.
 */
import { useEffect, useSyncExternalStore } from 'react'
import { sidePanels } from '../../features/side-panels.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'

export function useListOverPage(): boolean {
  const hasPanel = useUIStore((ui) => sidePanels.some(({ isOpen }) => isOpen(ui)))
  const liesOver = useMedia(hasPanel ? '(width < 1280px)' : '(width < 1000px)')
  const isOpen = useUIStore((state) => state.leftSidebarOpen)

  useEffect(() => {
    if (!liesOver) return
    const { leftSidebarOpen, setLeftSidebarOpen } = useUIStore.getState()
    setLeftSidebarOpen(false)
    return () => setLeftSidebarOpen(leftSidebarOpen)
  }, [liesOver])

  useEffect(() => (liesOver && isOpen ? closeWhenLeft() : undefined), [liesOver, isOpen])
  return liesOver
}

function closeWhenLeft(): () => void {
  const close = () => useUIStore.getState().setLeftSidebarOpen(false)
  const onClick = ({ target }: MouseEvent) => {
    // The conversation on screen is a choice too, though nothing changes by it.
    if (target instanceof Element && target.closest('.window-page, .window-list [aria-current]')) close()
  }
  const onKeyDown = (press: KeyboardEvent) => {
    if (press.key !== 'Escape' || press.defaultPrevented) return
    press.preventDefault()
    close()
  }
  addEventListener('click', onClick)
  addEventListener('keydown', onKeyDown)
  const stops = [
    useChatStore.subscribe((now, before) => now.activeSessionId !== before.activeSessionId && close()),
    useUIStore.subscribe((now, before) => now.chatView !== before.chatView && close()),
  ]
  return () => {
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

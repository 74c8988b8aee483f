import { useChatStore } from '../../stores/chat-store.ts'
import { isChatHidden, type UIState, useUIStore } from '../../stores/ui-store.ts'
import { isComposing } from '../ui/typing-keys.ts'
import { findRoom, isOpen, useRoom } from './room.ts'

/** The panels that close to make room for the preview. The first of them is the first to open again. */
const SIDES = ['detail', 'right', 'list'] as const
type Side = (typeof SIDES)[number]

const ui = useUIStore.getState

/** Whether a panel is switched on, even while a full page hides it. */
const isWanted: Record<Side, (state: UIState) => boolean> = {
  detail: (state) => state.detailPanelOpen,
  right: (state) => state.rightPanelOpen,
  list: (state) => state.leftSidebarOpen,
}
const setOpen: Record<Side, (isOpen: boolean) => void> = {
  detail: (isOpen) => ui().setDetailPanelOpen(isOpen && ui().detailPanelContent !== null),
  right: (isOpen) => ui().setRightPanelOpen(isOpen),
  list: (isOpen) => ui().setLeftSidebarOpen(isOpen),
}

/**
 * A panel that loses its room closes, and opens again as soon as there is room. When the user opens it meanwhile, it lies
 * over the page until something is chosen in it, or until a click beside it or Escape.
 */
export function keepRoom(): () => void {
  const placed: Record<Side, boolean> = { detail: true, right: true, list: true }
  /** Panels that were closed for want of room. */
  const waiting = new Set<Side>()
  const lying = new Map<Side, () => void>()
  let isSettling = false

  const settle = (before: UIState) => {
    // `settle` opens and closes panels itself. It ignores these changes, since it goes through all sides anyway.
    if (isSettling) return
    isSettling = true
    for (const side of SIDES) {
      const hadPlace = placed[side]
      placed[side] = !findRoom(innerWidth, ui()).over[side] && !(side === 'list' && isChatHidden(ui()))
      const isAsked = side !== 'right' || ui().mode === before.mode
      if (!placed[side] && (hadPlace || !isAsked) && (isWanted[side](before) || isWanted[side](ui()))) {
        waiting.add(side)
        setOpen[side](false)
      } else if (placed[side] && !hadPlace && waiting.delete(side)) setOpen[side](true)
    }
    isSettling = false
    useRoom.setState(findRoom(innerWidth, ui()), true)
    for (const side of SIDES) {
      const liesOver = useRoom.getState().over[side] && isOpen(side, ui())
      if (liesOver && !lying.has(side)) lying.set(side, closeWhenLeft(side))
      if (liesOver) continue
      lying.get(side)?.()
      lying.delete(side)
    }
  }

  const resize = () => settle(ui())
  settle(ui())
  addEventListener('resize', resize)
  const stop = useUIStore.subscribe((_now, before) => settle(before))
  return () => {
    removeEventListener('resize', resize)
    stop()
    for (const stopClosing of lying.values()) stopClosing()
  }
}

function closeWhenLeft(side: Side): () => void {
  const place = side === 'list' ? '.window-list' : '.window-panel'
  const close = () => setOpen[side](false)
  const onClick = ({ target }: MouseEvent) => {
    if (!(target instanceof Element)) return
    const isBeside = target.closest('.window-page') && !target.closest(place)
    // A click on the current conversation in the list also closes the panel, though it opens no other conversation.
    if (isBeside || target.closest('.window-list [aria-current]')) close()
  }
  const onKeyDown = (press: KeyboardEvent) => {
    if (press.key !== 'Escape' || press.defaultPrevented || isComposing(press)) return
    press.preventDefault()
    close()
  }
  // The listener is added later, or the click that has just opened the panel would close it again.
  const timer = setTimeout(() => addEventListener('click', onClick))
  addEventListener('keydown', onKeyDown)
  const stops = [
    useChatStore.subscribe((now, before) => now.activeSessionId !== before.activeSessionId && close()),
    useUIStore.subscribe((now, before) => {
      const hasFile = now.previewPanelOpen && now.previewPanelState !== before.previewPanelState
      const hasDetails = now.detailPanelOpen && now.detailPanelContent !== before.detailPanelContent
      if (now.chatView !== before.chatView || (side === 'right' && (hasFile || hasDetails))) close()
    }),
  ]
  return () => {
    clearTimeout(timer)
    removeEventListener('click', onClick)
    removeEventListener('keydown', onKeyDown)
    for (const stop of stops) stop()
  }
}

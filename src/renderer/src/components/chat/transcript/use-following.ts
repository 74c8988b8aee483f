/**
 * Keeps the end of the conversation in view while it grows, until its reader turns back. One notch of the wheel is
 * enough, and from then on nothing moves what they read.
 */
import {
  type KeyboardEvent,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type WheelEvent,
} from 'react'

/** In pixels. A reader who comes this near to the end follows it again. */
const NEAR_END = 40
/** In pixels. Sizes are rounded, so even at the very end a pixel or two may seem to be left. */
const AT_END = 2
/**
 * For this long after the reader has scrolled up, being at the end does not make the list follow it again: the text is still
 * scrolling, and whatever grows or shrinks moves it too.
 */
const TURNING_MS = 500
const KEYS_BACK = ['PageUp', 'Home', 'ArrowUp']

export interface Following {
  isFollowing: boolean
  /** The same as `isFollowing`, for code that asks at a certain moment and need not be drawn again. */
  followsEnd(): boolean
  follow(): void
  /**
   * Leaves the end and scrolls to what is at `top` in the window, so that it stands in the upper half, or `distance` below
   * the upper edge.
   */
  showPlace(top: number, distance?: number): void
  onScroll(): void
  onPointerDown(): void
  onWheel(event: WheelEvent): void
  onKeyDown(event: KeyboardEvent): void
}

/**
 * `list` is the element that scrolls, with the column as its one child. `isCut` says that it ends before the conversation
 * does: then there is no end to follow.
 */
export function useFollowing(list: RefObject<HTMLElement | null>, isCut: boolean): Following {
  const endsEarly = useRef(isCut)
  const follows = useRef(true)
  const last = useRef({ top: 0, height: 0, width: 0 })
  const turnedBackAt = useRef(Number.NEGATIVE_INFINITY)
  /** A user who holds the mouse is selecting text, which must not move away below it. */
  const isHeld = useRef(false)
  const [isFollowing, setIsFollowing] = useState(true)
  const followsEnd = useCallback(() => follows.current, [])

  const setFollows = (next: boolean) => {
    follows.current = next && !endsEarly.current
    setIsFollowing(follows.current)
  }
  const readPosition = () => {
    if (!list.current) return
    const { scrollHeight, scrollTop, clientHeight, clientWidth } = list.current
    const distance = scrollHeight - scrollTop - clientHeight
    const isTurning = performance.now() - turnedBackAt.current < TURNING_MS
    const { top, height, width } = last.current
    // The browser scrolls up by itself when the text becomes shorter, and when a panel opens beside it, whose full width is
    // tried for a moment. That is no reader who turns back, and the end is about to be shown again.
    const isMoved = follows.current && (scrollHeight !== height || clientWidth !== width)
    if (scrollTop < top) setFollows((distance < AT_END || isMoved) && !isTurning)
    else if (scrollTop > top && distance < NEAR_END && !isTurning) setFollows(true)
    last.current = {
      top: scrollTop,
      ...(isMoved ? { height, width } : { height: scrollHeight, width: clientWidth }),
    }
  }
  const showEnd = () => {
    if (!list.current || !follows.current || isHeld.current) return
    list.current.scrollTop = list.current.scrollHeight
    const { scrollTop, scrollHeight, clientWidth } = list.current
    last.current = { top: scrollTop, height: scrollHeight, width: clientWidth }
  }
  const follow = () => {
    turnedBackAt.current = Number.NEGATIVE_INFINITY
    setFollows(true)
    showEnd()
  }

  const showPlace = (top: number, distance?: number) => {
    if (!list.current) return
    const { clientHeight, scrollHeight } = list.current
    list.current.scrollTop += top - list.current.getBoundingClientRect().top - (distance ?? clientHeight / 3)
    const { scrollTop } = list.current
    last.current = { ...last.current, top: scrollTop, height: scrollHeight }
    setFollows(scrollHeight - scrollTop - clientHeight < AT_END)
  }

  useLayoutEffect(() => {
    endsEarly.current = isCut
  }, [isCut])
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads refs only
  useLayoutEffect(showEnd, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: these read refs only
  useEffect(() => {
    const { current } = list
    if (!current) return
    // An observer is called after the layout and before the paint, so that what has grown is never seen at another place.
    const observer = new ResizeObserver(() => {
      readPosition()
      showEnd()
    })
    observer.observe(current)
    for (const child of current.children) observer.observe(child)
    return () => observer.disconnect()
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  useEffect(() => {
    const release = ({ buttons }: PointerEvent) => {
      if (buttons || !isHeld.current) return
      isHeld.current = false
      showEnd()
    }
    // Letting go of a scrollbar causes no event, but the next move of the pointer does.
    const events = ['pointerup', 'pointercancel', 'pointermove'] as const
    for (const name of events) addEventListener(name, release)
    return () => {
      for (const name of events) removeEventListener(name, release)
    }
  }, [])

  return {
    isFollowing,
    followsEnd,
    follow,
    showPlace,
    onScroll: readPosition,
    onPointerDown() {
      isHeld.current = true
    },
    // Stops following before the first pixel has moved: the next piece of text would undo it.
    onWheel(event) {
      if (event.deltaY >= 0 || event.ctrlKey || !leadsUp(event.target, event.currentTarget)) return
      turnedBackAt.current = performance.now()
      setFollows(false)
    },
    onKeyDown(event) {
      if (leadsBack(event)) turnedBackAt.current = performance.now()
    },
  }
}

/**
 * Whether the wheel scrolls anything up. That may also be a box under the pointer, such as a thought, which must not fold
 * while it is being read.
 */
function leadsUp(target: EventTarget, list: Element): boolean {
  for (let element = target as Element | null; element; element = element.parentElement) {
    if (element.scrollTop > 0) return true
    if (element === list) return false
  }
  return false
}

/**
 * Whether a key scrolls up. In a field, the arrow keys move the caret; the space bar may press a button, and without Shift
 * it scrolls down.
 */
function leadsBack({ key, shiftKey, target, currentTarget }: KeyboardEvent): boolean {
  if (key === ' ') return shiftKey && target === currentTarget
  return KEYS_BACK.includes(key) && !(target instanceof HTMLTextAreaElement)
}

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

/** Whoever comes this near to the end wants to see what comes. */
const NEAR_END = 40
/** Sizes are told in whole pixels, so that the end itself may seem to be one away. */
const AT_END = 2
/** A notch of the wheel or a key moves the text over several frames, in which what grows or shrinks moves it too. */
const TURNING_MS = 500
const KEYS_BACK = ['PageUp', 'Home', 'ArrowUp']

export interface Following {
  isFollowing: boolean
  /** The same, for those who ask at a certain moment and need not be drawn again. */
  followsEnd(): boolean
  follow(): void
  /** Leaves the end for what stands there in the window, and shows it in the upper half, or so far from the upper edge. */
  showPlace(top: number, distance?: number): void
  onScroll(): void
  onPointerDown(): void
  onWheel(event: WheelEvent): void
  onKeyDown(event: KeyboardEvent): void
}

/**
 * For the element that scrolls; the one thing within it is the column. `isCut` when the list ends before the conversation
 * does: its end is none to follow.
 */
export function useFollowing(list: RefObject<HTMLElement | null>, isCut: boolean): Following {
  const endsEarly = useRef(isCut)
  const follows = useRef(true)
  const last = useRef({ top: 0, height: 0, width: 0 })
  const turnedBackAt = useRef(Number.NEGATIVE_INFINITY)
  /** Who holds the mouse is selecting text, which must not move away below it. */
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
    // Where the text has become shorter the browser scrolls up by itself, and more may have come since. So it does
    // where a panel opens beside it, whose full width is tried for a moment. The end is about to be shown again.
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
    // Told after the layout and before the paint: what has grown is never seen at another place.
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
    // A scrollbar that was held tells nothing when it is let go, but the next move does.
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
    // Before the first pixel has moved: the next piece of text would undo it.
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
 * Also in a box of its own that lies under the pointer, such as a thought, which must not be folded away under the eyes
 * of its reader.
 */
function leadsUp(target: EventTarget, list: Element): boolean {
  for (let element = target as Element | null; element; element = element.parentElement) {
    if (element.scrollTop > 0) return true
    if (element === list) return false
  }
  return false
}

/** In a field these keys move the caret, and the space bar presses a button; alone it leads on. */
function leadsBack({ key, shiftKey, target, currentTarget }: KeyboardEvent): boolean {
  if (key === ' ') return shiftKey && target === currentTarget
  return KEYS_BACK.includes(key) && !(target instanceof HTMLTextAreaElement)
}

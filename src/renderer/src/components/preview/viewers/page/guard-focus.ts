/**
 * A click or a key in a page lets it take the focus for the next five seconds, also out of the message that the user
 * has gone on to write. So that permission is spent right after it was given: the page may move the focus in its
 * answer to a click, and can no longer when somebody types elsewhere.
 */
const EVERY_MS = 50

/** Long enough for what a page does after a click to arrive here. */
const JUST_NOW_MS = 1000

let lastUse = Number.NEGATIVE_INFINITY

export function guardFocus(frame: HTMLIFrameElement): () => void {
  const timer = setInterval(() => {
    if (!navigator.userActivation.isActive) return
    const isInUse = document.activeElement === frame
    if (isInUse) lastUse = performance.now()
    // A page may keep the focus from following a click.
    if (isInUse || frame.matches(':hover')) spendPermission()
  }, EVERY_MS)
  return () => clearInterval(timer)
}

/** Whether the user has just clicked in a page, or pressed a key there. */
export const wasPageJustUsed = () =>
  performance.now() - lastUse < JUST_NOW_MS ||
  (navigator.userActivation.isActive && document.activeElement instanceof HTMLIFrameElement)

/** Whoever hands it on takes it from every frame of the window. At this address nobody gets it. */
function spendPermission(): void {
  const nobody = { targetOrigin: 'https://nobody.invalid', delegate: 'fullscreen' }
  postMessage(null, nobody)
}

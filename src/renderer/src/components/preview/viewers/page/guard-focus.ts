/**
 * After a click or a key in a page, the browser lets it take the focus for five seconds, also out of the message that the
 * user has gone on to write. This permission is spent right after it was given: the page can still move the focus in its
 * answer to a click, but no longer when somebody types elsewhere.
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
    // A page may keep a click from giving it the focus, but the pointer is still over it.
    if (isInUse || frame.matches(':hover')) spendPermission()
  }, EVERY_MS)
  return () => clearInterval(timer)
}

/** Whether the user has just clicked in a page, or pressed a key there. */
export const wasPageJustUsed = () =>
  performance.now() - lastUse < JUST_NOW_MS ||
  (navigator.userActivation.isActive && document.activeElement instanceof HTMLIFrameElement)

/** Takes the permission from every frame of the window by handing it on, to an address at which there is nobody. */
function spendPermission(): void {
  const nobody = { targetOrigin: 'https://nobody.invalid', delegate: 'fullscreen' }
  postMessage(null, nobody)
}

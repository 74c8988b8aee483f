/**
 * A click or a key in a page lets it take the focus for the next five seconds, also out of the message that the user
 * has gone on to write. So that permission is spent right after it was given: the page may move the focus in its
 * answer to a click, and can no longer when somebody types elsewhere.
 */
const EVERY_MS = 50

export function guardFocus(frame: HTMLIFrameElement): () => void {
  const timer = setInterval(() => {
    const isUsed = document.activeElement === frame || frame.matches(':hover')
    if (isUsed && navigator.userActivation.isActive) spendPermission()
  }, EVERY_MS)
  return () => clearInterval(timer)
}

/** Whoever hands it on takes it from every frame of the window. At this address nobody gets it. */
function spendPermission(): void {
  const nobody = { targetOrigin: 'https://nobody.invalid', delegate: 'fullscreen' }
  postMessage(null, nobody)
}

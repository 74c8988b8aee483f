/** Tells the user of a finished run who has gone on to something else meanwhile. */

/** In a pause, since the browser takes milliseconds to say what it allows. */
export function allowNotices(): void {
  // Tests run without a browser.
  globalThis.requestIdleCallback?.(() => {
    if (Notification.permission !== 'default') return
    Notification.requestPermission().catch((error) => console.warn('[Notice] Not asked for:', error))
  })
}

export function tellFinished(): void {
  if (globalThis.Notification?.permission !== 'granted' || document.hasFocus()) return
  new Notification('Zenthari', { body: 'Agent finished working', silent: true })
}

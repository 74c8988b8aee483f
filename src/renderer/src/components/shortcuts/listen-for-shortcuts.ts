import { isShown, shortcuts } from '../../features/shortcuts.ts'
import { matchesKeys } from './matches-keys.ts'

/** What stands in front of the window has handled its own keys by the time they arrive here. */
export function listenForShortcuts(): () => void {
  const handle = (press: KeyboardEvent) => {
    if (press.defaultPrevented || press.isComposing) return
    const shortcut = shortcuts.find((known) => matchesKeys(known.keys, press) && isShown(known))
    if (!shortcut?.run || !(shortcut.isUseful?.() ?? true)) return
    press.preventDefault()
    // A key that is held a moment too long must not duplicate ten conversations.
    if (!press.repeat) shortcut.run(press)
  }
  addEventListener('keydown', handle)
  return () => removeEventListener('keydown', handle)
}

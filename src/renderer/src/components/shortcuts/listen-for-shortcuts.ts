import { shortcuts } from '../../features/shortcuts.ts'
import { matchesKeys } from './matches-keys.ts'

/** What stands in front of the window has handled its own keys by the time they arrive here. */
export function listenForShortcuts(): () => void {
  const handle = (press: KeyboardEvent) => {
    if (press.defaultPrevented) return
    const shortcut = shortcuts.find(({ keys, run }) => run && matchesKeys(keys, press))
    if (!shortcut?.run) return
    press.preventDefault()
    shortcut.run(press)
  }
  addEventListener('keydown', handle)
  return () => removeEventListener('keydown', handle)
}

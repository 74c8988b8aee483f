import { shortcuts } from '../../features/shortcuts.ts'
import { isMac } from '../ui/command-key.ts'
import { isRedoKey, isUndoKey } from '../ui/typing-keys.ts'
import { matchesKeys } from './matches-keys.ts'

/**
 * Keys of the browser that this window runs in: they would open a browser's window beside it, save the page as a file,
 * or load it again, which ends every run. "Find" stays, and so do the developer tools.
 */
const BROWSER_KEYS = [
  ...['Ctrl+T', 'Ctrl+Shift+T', 'Ctrl+J', 'Ctrl+O', 'Ctrl+Shift+O', 'Ctrl+U', 'Ctrl+S', 'F1'],
  ...['Ctrl+R', 'Ctrl+Shift+R', 'F5'],
  // On a Mac this key hides the program in front.
  ...(isMac ? [] : ['Ctrl+H']),
]

const isTextField = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable ||
    target.matches('textarea, input:not([type=checkbox], [type=radio], [type=range])'))

/**
 * Whether a dialog that the user has opened waits for an answer, or a `<dialog>` covers the window: shortcuts do nothing
 * then. The question for an approval comes unasked, so they work beside it.
 */
const isDialogInFront = () =>
  document.querySelector('[data-holds-keys][data-state=open], dialog[open]') !== null

/** Runs the shortcuts of the window. Keys that a menu or dialog in front has handled itself are left out. */
export function listenForShortcuts(): () => void {
  const handle = (press: KeyboardEvent) => {
    if (press.defaultPrevented || press.isComposing) return
    // Outside of a text field, the browser would undo typing in the field that was used last, wherever that is.
    if ((isUndoKey(press) || isRedoKey(press)) && !isTextField(press.target)) press.preventDefault()
    const shortcut = shortcuts.find((known) => matchesKeys(known.keys, press))
    if (!shortcut?.run || !(shortcut.isUseful?.() ?? true)) {
      if (BROWSER_KEYS.some((keys) => matchesKeys(keys, press))) press.preventDefault()
      return
    }
    press.preventDefault()
    // A key that is held a moment too long must not duplicate ten conversations.
    if (!press.repeat && !isDialogInFront()) shortcut.run(press)
  }
  addEventListener('keydown', handle)
  return () => removeEventListener('keydown', handle)
}

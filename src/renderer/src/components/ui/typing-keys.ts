/**
 * Chinese, Japanese and Korean are typed through an input method: while it composes, Enter confirms its text
 * and Escape takes it back, and neither is meant for the field. Safari reports the confirming Enter after the
 * composition has ended, but with the key code 229.
 */
import type { KeyboardEvent as ReactKeyboardEvent } from 'react'

type KeyPress = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'isComposing' | 'keyCode'>

export function isComposing(event: ReactKeyboardEvent | KeyPress): boolean {
  const { isComposing, keyCode } = 'nativeEvent' in event ? event.nativeEvent : event
  return isComposing || keyCode === 229
}

/** The Enter that sends, renames or searches; with Shift it begins a new line. */
export function isSubmitKey(event: ReactKeyboardEvent | KeyPress): boolean {
  return event.key === 'Enter' && !event.shiftKey && !isComposing(event)
}

/** Where there is a file to save. The browser would save the window as a page: whoever uses it prevents that. */
export function isSaveKey({ key, ctrlKey, metaKey, shiftKey, altKey }: ReactKeyboardEvent): boolean {
  return key.toLowerCase() === 's' && (ctrlKey || metaKey) && !shiftKey && !altKey
}

/**
 * For `onEscapeKeyDown` of dialogs and popovers, which hear the key before the field does: an Escape that the
 * field has a use for, such as emptying a search, closes nothing.
 */
export function leaveEscapeToField(event: KeyboardEvent): void {
  if (event.target instanceof Element && event.target.closest('[data-takes-escape]')) event.preventDefault()
}

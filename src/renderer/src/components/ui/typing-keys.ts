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

type Press = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>

const isLetter = (press: Press, letter: string) =>
  press.key.toLowerCase() === letter && (press.ctrlKey || press.metaKey) && !press.altKey

export const isUndoKey = (press: Press) => isLetter(press, 'z') && !press.shiftKey

export const isRedoKey = (press: Press) => isLetter(press, press.shiftKey ? 'z' : 'y')

/** For pages with a file to save. They prevent the event's default, or the browser would save the window as a page. */
export const isSaveKey = (press: Press) => isLetter(press, 's') && !press.shiftKey

/**
 * For `onEscapeKeyDown` of dialogs and popovers, which hear the key before the field does: an Escape that the
 * field has a use for, such as emptying a search, closes nothing.
 */
export function leaveEscapeToField(event: KeyboardEvent): void {
  if (event.target instanceof Element && event.target.closest('[data-takes-escape]')) event.preventDefault()
}

/** The name of the field in which the user writes a message. Other parts of the page find it by this name. */
export const COMPOSER_FIELD = 'message'

/** The id of the notices above the field, which a screen reader reads out with it. */
export const COMPOSER_NOTICES = 'composer-notices'

const findField = () => document.querySelector<HTMLTextAreaElement>(`textarea[name="${COMPOSER_FIELD}"]`)

export const focusComposer = () => findField()?.focus()

/** Replaces what the field holds, as if the text had been typed, and leaves sending to the user. */
export function fillComposer(text: string): void {
  const field = findField()
  if (!field) return
  field.focus()
  field.select()
  // Only `execCommand` tells the field's own code of the change and lets Ctrl+Z take it back.
  document.execCommand('insertText', false, text)
}

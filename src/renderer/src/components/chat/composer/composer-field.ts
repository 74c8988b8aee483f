/** The field in which the user writes a message, for those who have a proposal. It bears this name. */
export const COMPOSER_FIELD = 'message'

/** The id of what its user has to know before sending: a screen reader tells it with the field. */
export const COMPOSER_NOTICES = 'composer-notices'

const findField = () => document.querySelector<HTMLTextAreaElement>(`textarea[name="${COMPOSER_FIELD}"]`)

export const focusComposer = () => findField()?.focus()

/** Puts the text in place of what is there, as if it had been typed, and leaves sending to the user. */
export function fillComposer(text: string): void {
  const field = findField()
  if (!field) return
  field.focus()
  field.select()
  // The one way that the field's own code hears of, and that Ctrl+Z takes back.
  document.execCommand('insertText', false, text)
}

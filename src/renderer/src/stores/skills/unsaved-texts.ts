/** Unsaved changes of skills. The browser's storage keeps them, so that they are there again when the skill is opened. */
const KEY = 'zenthari-unsaved-skill:'
/** The stored text when the user's changes began: the skill may have been written anew meanwhile. */
const ORIGIN_KEY = 'zenthari-unsaved-skill-origin:'

export function recallUnsaved(name: string) {
  const text = localStorage.getItem(KEY + name)
  return text === null ? undefined : { text, origin: localStorage.getItem(ORIGIN_KEY + name) ?? undefined }
}

export function keepUnsaved(name: string, unsaved: { text: string; origin: string } | undefined): void {
  if (!unsaved || unsaved.text === unsaved.origin) {
    localStorage.removeItem(KEY + name)
    localStorage.removeItem(ORIGIN_KEY + name)
    return
  }
  localStorage.setItem(ORIGIN_KEY + name, unsaved.origin)
  localStorage.setItem(KEY + name, unsaved.text)
}

/** What the user has made of skills and not saved yet. It outlives the page, and is there again with its skill. */
const KEY = 'zenthari-unsaved-skill:'
/** The text that it was made of: another one may have been written since. */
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

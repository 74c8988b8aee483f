/** What the user has made of skills and not saved yet. It outlives the page, and is there again with its skill. */
const KEY = 'zenthari-unsaved-skill:'

export const recallUnsaved = (name: string): string | undefined =>
  localStorage.getItem(KEY + name) ?? undefined

export function keepUnsaved(name: string, text: string | undefined): void {
  if (text === undefined) localStorage.removeItem(KEY + name)
  else localStorage.setItem(KEY + name, text)
}

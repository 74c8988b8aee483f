import { isMac } from '../ui/command-key.ts'

/** The browser's names for keys that the list of shortcuts writes shorter. */
const KEYS: Record<string, string> = {
  '↑': 'arrowup',
  '↓': 'arrowdown',
  Del: 'delete',
  Esc: 'escape',
}

/**
 * Whether a press is the one that a text such as "Ctrl+Shift+N" or "Ctrl+↑/↓" names. Control and the Command key count
 * alike, except on a Mac, where Control has other uses. A Shift that is not named matters only for letters: on many
 * keyboards "/" and the digits need it.
 */
export function matchesKeys(
  keys: string,
  press: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey'>,
) {
  const names = keys.split('+')
  const last = names.pop() ?? ''
  const alternatives = last.length > 1 ? last.split('/') : [last]
  const key = press.key.toLowerCase()
  if (!alternatives.some((name) => (KEYS[name] ?? name.toLowerCase()) === key)) return false
  if (isMac && press.ctrlKey) return false
  if ((press.ctrlKey || press.metaKey) !== names.includes('Ctrl')) return false
  return names.includes('Shift') ? press.shiftKey : !press.shiftKey || !/^[a-z]$/.test(key)
}

/**
 * On a Mac, shortcuts begin with the Command key. Control moves and deletes there wherever text is written, as in all
 * other programs.
 */
export const isMac = navigator.userAgent.includes('Mac')

/** A text that names a shortcut, with the key that this keyboard has for "Ctrl". */
export const nameKeys = (text: string): string => (isMac ? text.replace('Ctrl', '⌘') : text)

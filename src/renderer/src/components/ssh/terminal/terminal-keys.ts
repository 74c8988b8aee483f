import type { Terminal } from '@xterm/xterm'
import { matchesKeys } from '../../shortcuts/matches-keys.ts'

const isWindows = navigator.userAgent.includes('Windows')

export interface TerminalActions {
  /** The user wants to search. */
  onSearch(): void
  /**
   * The user leaves the terminal by keyboard. The Tab key can't do that, since it belongs to the programs in the terminal.
   */
  onLeave(): void
}

/**
 * Takes the keys that this terminal needs itself, to copy, paste, search and leave. Answers whether the terminal goes on
 * with the key. The window's own shortcuts never hear what was meant for a terminal.
 */
export function handleTerminalKey(
  press: KeyboardEvent,
  terminal: Terminal,
  { onSearch, onLeave }: TerminalActions,
): boolean {
  const has = (keys: string) => !press.altKey && matchesKeys(keys, press)
  const take = (act?: () => void) => {
    press.stopPropagation()
    if (act) press.preventDefault()
    if (press.type === 'keydown') act?.()
    return false
  }
  const copy = () => {
    const text = terminal.getSelection()
    if (!text) return
    void navigator.clipboard.writeText(text)
    terminal.clearSelection()
  }
  if (has('Ctrl+Shift+C')) return take(copy)
  if (has('Ctrl+Shift+F')) return take(onSearch)
  if (has('Shift+Esc')) return take(onLeave)
  // The browser itself pastes on Ctrl+Shift+V, so nothing else must take the key.
  if (has('Ctrl+Shift+V')) return take()
  // As terminals do on Windows: with something selected Ctrl+C is "copy", else it stops the program.
  if (isWindows && has('Ctrl+C') && terminal.hasSelection()) return take(copy)
  if (isWindows && has('Ctrl+V')) return take()
  return true
}

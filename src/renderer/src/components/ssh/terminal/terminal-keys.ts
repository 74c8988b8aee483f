import type { Terminal } from '@xterm/xterm'
import { matchesKeys } from '../../shortcuts/matches-keys.ts'

const isWindows = navigator.userAgent.includes('Windows')

export interface TerminalActions {
  /** The user wants to search. */
  onSearch(): void
  /** They go on elsewhere by keyboard: the Tab key belongs to the programs. */
  onLeave(): void
}

/**
 * Of the keys that terminals leave to the window around them, those that this one needs itself. Answers whether the
 * terminal goes on with the key. The window's own shortcuts never hear what was meant for a terminal.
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
  // The browser pastes by itself.
  if (has('Ctrl+Shift+V')) return take()
  // As terminals do there: with something selected it is "copy", else it stops the program.
  if (isWindows && has('Ctrl+C') && terminal.hasSelection()) return take(copy)
  if (isWindows && has('Ctrl+V')) return take()
  return true
}

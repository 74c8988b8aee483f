import type { Terminal } from '@xterm/xterm'

/** `wheelDelta` of one step of a mouse wheel, as browsers report it. */
const STEP = 120
const LINES_PER_STEP = 3

/**
 * On its second screen, a program that does not ask for the mouse gets arrow keys for the wheel. The widget itself sends
 * one for each step, and reading a page of `less` or `man` would take thirty of them.
 */
export function scrollPrograms(terminal: Terminal): void {
  let rest = 0
  terminal.attachCustomWheelEventHandler((event) => {
    const { buffer, modes } = terminal
    if (buffer.active.type === 'normal' || modes.mouseTrackingMode !== 'none') return true
    event.preventDefault()
    const { wheelDeltaY = 0 } = event as WheelEvent & { wheelDeltaY?: number }
    rest -= (wheelDeltaY / STEP) * LINES_PER_STEP
    const lines = Math.trunc(rest)
    rest -= lines
    const arrow = `\x1b${modes.applicationCursorKeysMode ? 'O' : '['}${lines < 0 ? 'A' : 'B'}`
    if (lines) terminal.input(arrow.repeat(Math.abs(lines)))
    return false
  })
}

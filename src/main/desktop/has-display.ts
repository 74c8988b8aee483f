import { existsSync, readFileSync } from 'node:fs'

/**
 * Whether windows can be shown. The variable that names a screen often outlives it, in a terminal that was opened
 * from afar or in a container.
 */
export function hasDisplay(): boolean {
  // Other systems always have a screen, so tests say that they want no window.
  if (process.platform !== 'linux') return !process.env.ZENTHARI_NO_WINDOW
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (!DISPLAY) return Boolean(WAYLAND_DISPLAY)
  const number = DISPLAY.match(/^:(\d+)/)?.[1]
  // `DISPLAY` names a screen on another machine, so only the browser can find out whether it is there.
  if (number === undefined) return true
  const socket = `/tmp/.X11-unix/X${number}`
  // "@" marks sockets without a file. These also reach into a container, which has its own /tmp.
  return existsSync(socket) || readFileSync('/proc/net/unix', 'utf8').includes(`@${socket}\n`)
}

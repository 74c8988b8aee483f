import { existsSync, readFileSync } from 'node:fs'

/**
 * Whether windows can be shown. The variable that names a screen often outlives it, in a terminal that was opened
 * from afar or in a container.
 */
export function hasDisplay(): boolean {
  // Elsewhere there always is a screen, so tests say that they want none of it.
  if (process.platform !== 'linux') return !process.env.ZENTHARI_NO_WINDOW
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (!DISPLAY) return Boolean(WAYLAND_DISPLAY)
  const number = DISPLAY.match(/^:(\d+)/)?.[1]
  // On another machine, which the browser will find or not.
  if (number === undefined) return true
  const socket = `/tmp/.X11-unix/X${number}`
  // "@" stands before sockets without a file, which reach into a container that has its own /tmp.
  return existsSync(socket) || readFileSync('/proc/net/unix', 'utf8').includes(`@${socket}\n`)
}

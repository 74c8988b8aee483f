/** The window's size and state. The browser knows no smallest size, so a window drawn smaller springs back. */
import { type Browser, type DevToolsSession, inBackground } from '../browser/browser.ts'

const SMALLEST = { width: 900, height: 600 }

/**
 * Sizes are checked once they have rested for so long: they change every few milliseconds while the user draws at the
 * border.
 */
const REST_MS = 300

export interface WindowBounds {
  isMaximized(): Promise<boolean>
  toggleMaximize(): Promise<void>
  minimize(): Promise<void>
}

export function followBounds(
  browser: Browser,
  page: DevToolsSession,
  windowId: number,
  onMaximizedChange: (isMaximized: boolean) => void,
): WindowBounds {
  const read = async () => (await browser.send('Browser.getWindowBounds', { windowId })).bounds
  const setState = async (windowState: 'normal' | 'minimized' | 'maximized') => {
    await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
  }
  const isMaximized = async () => (await read()).windowState === 'maximized'

  let wasMaximized = false
  let resting: NodeJS.Timeout | undefined
  /** A desktop that arranges its windows itself may insist on a smaller size; it is asked only once. */
  let refused = ''

  const check = async () => {
    const { windowState } = await read()
    if (windowState === 'minimized' || wasMaximized === (windowState === 'maximized')) return
    wasMaximized = !wasMaximized
    onMaximizedChange(wasMaximized)
  }

  const springBack = async () => {
    const { windowState, width = 0, height = 0 } = await read()
    if (windowState !== 'normal' || (width >= SMALLEST.width && height >= SMALLEST.height)) return
    if (refused === `${width}x${height}`) return
    refused = `${width}x${height}`
    const bounds = { width: Math.max(width, SMALLEST.width), height: Math.max(height, SMALLEST.height) }
    await browser.send('Browser.setWindowBounds', { windowId, bounds })
  }

  page.on('Page.frameResized', () => {
    inBackground(check())
    clearTimeout(resting)
    resting = setTimeout(() => inBackground(springBack()), REST_MS)
  })

  return {
    isMaximized,
    toggleMaximize: async () => setState((await isMaximized()) ? 'normal' : 'maximized'),
    minimize: () => setState('minimized'),
  }
}

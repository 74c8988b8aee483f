/**
 * The application's window over its whole life: closing it only hides it, since the agents run in the page, and
 * when its browser dies it is opened again.
 */
import { recordCrash } from '../../crash-log.ts'
import type { BrowserEnd } from '../browser/browser.ts'
import { type OpenWindow, openWindow, type WindowNeeds } from './open-window.ts'

export interface AppWindow {
  /** Undefined after a browser that has died too often. */
  current(): OpenWindow | undefined
  /** Brings the window to the front from wherever it is, and opens it again when it is gone. */
  show(): Promise<void>
  close(): Promise<void>
}

/** How often the window is opened again by itself within a minute; after that the user has to ask for it. */
const COMEBACKS_PER_MINUTE = 3

export async function openAppWindow(needs: Omit<WindowNeeds, 'mayComeBack'>): Promise<AppWindow> {
  const mayComeBack = allowPerMinute(COMEBACKS_PER_MINUTE)
  let current: OpenWindow | undefined
  let opening: Promise<void> | undefined
  let isClosing = false

  const open = (): Promise<void> => {
    opening ??= openWindow({ ...needs, mayComeBack })
      .then((window) => {
        current = window
        void window.browser.ended.then(comeBack)
      })
      .finally(() => {
        opening = undefined
      })
    return opening
  }

  const comeBack = async (end: BrowserEnd) => {
    current = undefined
    if (isClosing) return
    // With exit code 0, the user closed the window before the page could object: it is opened again, but stays hidden.
    const wasClosed = end.exitCode === 0
    if (!wasClosed) recordEnd(end)
    try {
      if (!mayComeBack()) throw new Error('The browser has ended several times within a minute.')
      await open()
      if (wasClosed) await (current as OpenWindow | undefined)?.hide()
    } catch (error) {
      console.error('The window is gone. Start Zenthari once more to open it again.', error)
    }
  }

  await open()
  return {
    current: () => current,
    async show() {
      if (!current) await open()
      await current?.show()
    },
    async close() {
      isClosing = true
      await opening?.catch(() => undefined)
      await current?.close()
    },
  }
}

function recordEnd({ exitCode, signal, lastOutput }: BrowserEnd): void {
  const details = { type: 'Browser', reason: signal ? 'killed' : 'crashed', exitCode, signal, lastOutput }
  console.error('[Main] App child-process-gone:', details)
  recordCrash('app_child_process_gone', { details })
}

function allowPerMinute(limit: number): () => boolean {
  let times: number[] = []
  return () => {
    const now = performance.now()
    times = times.filter((time) => now - time < 60_000)
    if (times.length >= limit) return false
    times.push(now)
    return true
  }
}

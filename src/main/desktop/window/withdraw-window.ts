/**
 * Takes a window off an X screen, and out of the task bar, as an application does that lives on in the tray. The
 * browser itself can only minimize its windows.
 */
import type { XClient } from 'x11'

export interface WithdrawnWindow {
  bringBack(): Promise<void>
}

interface Screen {
  x: XClient
  root: number
  /** The event mask of what concerns window managers. */
  forManagers: number
}

/** Answers nothing when the process has no window on an X screen. */
export async function withdrawWindow(processId: number): Promise<WithdrawnWindow | undefined> {
  if (!process.env.DISPLAY) return undefined
  return withScreen(async (screen) => {
    const { x, root, forManagers } = screen
    const window = await findWindow(screen, processId)
    if (window === undefined) return undefined
    x.UnmapWindow(window)
    // Tells the window manager that the window is gone for now, rather than minimized.
    const event = { name: 'UnmapNotify', event: root, wid: window, fromConfigure: 0 }
    x.SendEvent(root, 0, forManagers, event)
    return { bringBack: () => withScreen(async (later) => later.x.MapWindow(window)) }
  })
}

async function withScreen<Result>(use: (screen: Screen) => Promise<Result>): Promise<Result> {
  const { default: x11 } = await import('x11')
  const { SubstructureNotify, SubstructureRedirect } = x11.eventMask
  const screen = await new Promise<Screen>((resolve, reject) => {
    const x = x11.createClient((error, display) => {
      const root = display?.screen[0]?.root
      if (error || root === undefined) reject(error ?? new Error('The display has no screen.'))
      else resolve({ x, root, forManagers: SubstructureNotify | SubstructureRedirect })
    })
    x.on('error', reject)
  })
  try {
    const result = await use(screen)
    await screen.x.sync()
    return result
  } finally {
    screen.x.terminate()
  }
}

async function findWindow(screen: Screen, processId: number): Promise<number | undefined> {
  for (const window of await readNumbers(screen, screen.root, '_NET_CLIENT_LIST')) {
    const [owner] = await readNumbers(screen, window, '_NET_WM_PID')
    if (owner === processId) return window
  }
  return undefined
}

function readNumbers({ x }: Screen, window: number, property: string): Promise<number[]> {
  const ANY_TYPE = 0
  const MOST = 4096
  return new Promise((resolve, reject) => {
    x.InternAtom(false, property, (error, atom) => {
      if (error) return reject(error)
      x.GetProperty(0, window, atom, ANY_TYPE, 0, MOST, (error, value) => {
        if (error) return reject(error)
        resolve(
          Array.from({ length: value.data.length / 4 }, (_, index) => value.data.readUInt32LE(index * 4)),
        )
      })
    })
  })
}

import type { WorkInWindow } from '../channel/frames.ts'

export interface MainWindow {
  minimize(): void
  toggleMaximize(): void
  /** Brings it to the front, from the tray too. */
  show(): void
  /** Whether the window is hidden in the tray, which the page cannot tell by itself. */
  isHidden(): boolean
  /** Hides the window; the application goes on in the tray until it is asked to quit. */
  close(): void
  /** Ends the application. */
  quit(): void
  isMaximized(): boolean
  /** In the user's language, which the page knows. */
  nameTrayMenu(names: TrayMenuNames): void
  /** Tells the host which work would end with this page. While there is some, another window asks before it takes over. */
  noteWork(work: WorkInWindow): void
  /**
   * The real path of a file that the user dropped on the window or chose in it: the page puts it among
   * `OFFERED_FILES` and names it here. Null when the browser does not know, or shows no window of ours.
   */
  getFilePath(args: { offer: string }): string | null
}

export interface TrayMenuNames {
  show: string
  exit: string
}

/** The page's global map from which the host may take files. */
export const OFFERED_FILES = 'zenthariOfferedFiles'

/**
 * The page's global mark of the application's own window. There, the browser lets no WebRTC connection past the proxy and no
 * framed page take the focus without a click; an ordinary browser does neither.
 */
export const OWN_WINDOW = 'zenthariOwnWindow'

export interface MainWindowEvents {
  maximizedChanged: boolean
  /**
   * Comes in place of closing where the user may have no other way to end the application: the page asks whether that is
   * meant.
   */
  closeRequested: object
}

/**
 * An event of the page, when the user reloads it by a key or a menu of the browser. A listener that prevents it asks the
 * user first.
 */
export const RELOAD_WISH = 'zenthari-reload'

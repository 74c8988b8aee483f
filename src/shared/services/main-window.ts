import type { WorkInWindow } from '../channel/frames.ts'

export interface MainWindow {
  minimize(): void
  toggleMaximize(): void
  /** Brings it to the front, from the tray too. */
  show(): void
  /** In the tray, of which the page itself knows nothing. */
  isHidden(): boolean
  /** Hides the window; the application goes on in the tray until it is asked to quit. */
  close(): void
  /** Ends the application. */
  quit(): void
  isMaximized(): boolean
  /** In the user's language, which the page knows. */
  nameTrayMenu(names: TrayMenuNames): void
  /** What would end with this page. While there is something, another window asks before it takes over. */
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
 * The page's global mark of the application's own window. Its browser keeps calls to other browsers in, and the focus where
 * the user has put it; an ordinary one does neither.
 */
export const OWN_WINDOW = 'zenthariOwnWindow'

export interface MainWindowEvents {
  maximizedChanged: boolean
  /** Where closing the window is the only way out, the page asks what is meant by it. */
  closeRequested: object
}

/**
 * An event of the page, when the browser is to load it again by a key or a menu of its own. Whoever prevents it asks the user
 * first.
 */
export const RELOAD_WISH = 'zenthari-reload'

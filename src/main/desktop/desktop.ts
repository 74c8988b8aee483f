/**
 * What the application needs of the desktop it runs on. Everything behind this interface knows how that is
 * done; nothing in front of it does.
 */
import type { Failed } from '#shared/answers.ts'
import type { TrayMenuNames } from '#shared/services/main-window.ts'
import type { PickPath } from './dialogs/file-dialogs.ts'

export interface Desktop {
  /** Opens the application's window and the tray icon; false where there is no display, or no window is allowed. */
  openWindow(address: string): Promise<boolean>
  /** Whether there is a tray icon, by which the user can quit the application. */
  hasTrayIcon(): Promise<boolean>
  nameTrayMenu(names: TrayMenuNames): void
  /**
   * Called when the user starts the application a second time. Shows its window or, where it may have none, the way to its
   * address.
   */
  showWindow(): void
  window: {
    /** Brings the window back from wherever it is, in front of the others. */
    show(): void
    minimize(): Promise<void>
    toggleMaximize(): Promise<void>
    isMaximized(): Promise<boolean>
    /** Hides the window; the application goes on. */
    hide(): Promise<void>
    isHidden(): Promise<boolean>
    /** The real path of a file that the page has put among its offered files; null when it has none. */
    getFilePath(offer: string): Promise<string | null>
  }
  /**
   * http, https and mailto addresses open in the user's own programs; every other is refused. Answers an empty
   * text, or why it did not open.
   */
  openUrl(url: string): Promise<string>
  /** Answers why the path did not open, if it did not. */
  openPath(path: string): Promise<Failed | undefined>
  /** Lets the user pick a path; null when they decline or when there is no page to ask in. */
  pickPath: PickPath
  /** Fails when the image did not get onto the clipboard. */
  copyImage(png: Uint8Array): Promise<void>
  /** Says why the application cannot start, where the user will see it; answers when they have read it. */
  showError(message: string): Promise<void>
  /** Ends the window and the tray icon for good; the page may still send what it has not yet saved. */
  close(): Promise<void>
}

/**
 * What the application needs of the desktop it runs on. Everything behind this interface knows how that is
 * done; nothing in front of it does.
 */
import type { FileDialog } from '#shared/services/dialogs.ts'

export interface Desktop {
  /** Opens the application's window on this address, or prints the address where there is no display. */
  start(address: string): Promise<void>
  /** Brings the window back from wherever it is, in front of the others. */
  showWindow(): void
  window: {
    minimize(): Promise<void>
    toggleMaximize(): Promise<void>
    isMaximized(): Promise<boolean>
    /** Hides the window; the application goes on. */
    hide(): Promise<void>
  }
  /** http, https and mailto addresses open in the user's own programs; every other is refused. */
  openUrl(url: string): Promise<void>
  /** Answers an empty text, or what the system said against it. */
  openPath(path: string): Promise<string>
  /** Lets the user pick a path; null when they decline or when there is no page to ask in. */
  pickPath(dialog: Omit<FileDialog, 'id'>): Promise<string | null>
  copyImage(png: Uint8Array): Promise<void>
  /** Says why the application cannot start, where the user will see it. */
  showError(message: string): Promise<void>
  /** Ends the window and the tray icon for good. */
  close(): Promise<void>
}

export interface MainWindow {
  minimize(): void
  toggleMaximize(): void
  /** Hides the window; the application goes on in the tray until it is asked to quit. */
  close(): void
  isMaximized(): boolean
}

export interface MainWindowEvents {
  maximizedChanged: boolean
}

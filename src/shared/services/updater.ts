/**
 * Looks for newer versions and installs them. How a download goes and ends is told by events, whoever has asked for it: a
 * page that is loaded anew goes on hearing of it.
 */
import type { Done, Failed, OrFailed } from '../answers.ts'

export interface Updater {
  /** False while no server is known to ask. */
  canCheck(): boolean
  checkForUpdate(): OrFailed<UpdateCheck>
  /** Answers once the set-up has arrived and was found to be what was published. A second call joins the first. */
  downloadUpdate(): Done | Failed
  /** Repeats the last event, which a page that was loaded anew has not heard. */
  tellAgain(): void
  /** Starts the downloaded set-up, and ends the application once that runs. */
  installUpdate(): Done | Failed
}

export interface UpdaterEvents {
  /** Comes only from the check that the application makes by itself. `checkForUpdate` answers its caller. */
  updateAvailable: AvailableUpdate
  downloadProgress: { percent: number }
  updateDownloaded: { version: string }
  updateError: Failed
}

/** The `code` of a failure that the page explains in its own language. */
export type UpdateFailureCode = 'UNREACHABLE' | 'UNSAFE' | 'OUTDATED' | 'NOT_STARTED'

export interface UpdateCheck {
  success: true
  available: boolean
  currentVersion: string
  latestVersion: string | null
  /** The server has published nothing yet. */
  skipped: boolean
  reason?: 'update_feed_missing'
  /** Whether the application can install it by itself. A copy of the sources is updated in the way in which it was made. */
  isInstallable: boolean
}

export interface AvailableUpdate {
  currentVersion: string
  newVersion: string
  /** Plain text. */
  releaseNotes: string
  isInstallable: boolean
}

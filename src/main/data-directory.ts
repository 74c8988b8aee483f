import { chmodSync, existsSync, lstatSync, readdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** The mode of every file that holds what the user wrote, or what others wrote to them. */
export const ONLY_FOR_THE_USER = 0o600

/** Everything the application keeps for its user; created by whoever first writes into it. */
export function getDataDir(): string {
  return join(homedir(), '.Zenthari')
}

/**
 * Closes the data directory and its files to other people on this machine. The folder may be from a version that did not
 * protect it, or from a backup, and a file inside may have a second name elsewhere.
 */
export function keepDataPrivate(): void {
  for (const folder of [getDataDir(), join(getDataDir(), 'logs')]) {
    try {
      if (!existsSync(folder)) continue
      chmodSync(folder, 0o700)
      for (const name of readdirSync(folder)) {
        const path = join(folder, name)
        if (lstatSync(path).isFile()) chmodSync(path, ONLY_FOR_THE_USER)
      }
    } catch (error) {
      // Permissions cannot be changed in another user's folder or on a disk that has none. The application works all the
      // same.
      console.error(`[Main] ${folder} may be open to other users:`, error)
    }
  }
}

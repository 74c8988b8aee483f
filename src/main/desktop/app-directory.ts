import { homedir } from 'node:os'
import { join } from 'node:path'

/** Where the system wants an application's own working files, such as caches; what the user made is elsewhere. */
export function getAppDirectory(env: NodeJS.ProcessEnv = process.env): string {
  if (process.platform === 'win32')
    return join(env.APPDATA ?? join(homedir(), 'AppData', 'Roaming'), 'Zenthari')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'Zenthari')
  return join(env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'Zenthari')
}

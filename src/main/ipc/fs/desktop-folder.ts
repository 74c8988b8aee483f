/** Where the user's desktop is: its name depends on the language, and Windows may keep it in OneDrive. */
import { exec } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import { promisify } from 'node:util'
import type { DesktopDirectory } from '#shared/services/fs.ts'
import { listEntries } from '../../list-entries.ts'

const SHELL_FOLDERS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders'

export async function listDesktopDirectories() {
  // A lookup that fails and one that finds nothing both end at the `Desktop` folder in the home
  // folder.
  const desktopPath = (await findDesktop().catch(() => undefined)) ?? join(homedir(), 'Desktop')
  const entries = await listEntries(desktopPath)
  // `base` compares names without regard to case and accents, so `apple` stands before `Banana`.
  const folders = entries
    .filter((entry) => entry.isDirectory())
    .map(({ name }): DesktopDirectory => ({ name, path: join(desktopPath, name), isDesktop: false }))
    .sort((a, b) => a.name.localeCompare(b.name, undefined, { sensitivity: 'base' }))
  // The root of a drive has an empty base name, hence the second choice.
  const desktop: DesktopDirectory = {
    name: basename(desktopPath) || 'Desktop',
    path: desktopPath,
    isDesktop: true,
  }
  // The desktop itself comes first, whatever its name; the sorting covers its folders alone.
  return { desktopPath, directories: [desktop, ...folders] }
}

/** Fails where the system has no setting for it. */
async function findDesktop(): Promise<string | undefined> {
  if (process.platform === 'win32') {
    // Code page 65001 is UTF-8, without which a name with accents could arrive garbled.
    const query = await promisify(exec)(`chcp 65001 >nul & reg query "${SHELL_FOLDERS}" /v Desktop`, {
      windowsHide: true,
    })
    // From `Desktop    REG_EXPAND_SZ    %USERPROFILE%\Desktop` this takes the last part, whose
    // variable the next line fills in.
    const value = query.stdout.match(/REG_(?:EXPAND_)?SZ\s+(.+)/)?.[1]?.trim()
    return value?.replace(/%(\w+)%/g, (_, name) => process.env[name] ?? '')
  }
  // `||` lets an empty variable count as one that is not set.
  const config = process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
  const folders = await readFile(join(config, 'user-dirs.dirs'), 'utf8')
  // With the home `/home/me`, the line `XDG_DESKTOP_DIR="$HOME/Schreibtisch"` gives
  // `/home/me/Schreibtisch`.
  return folders.match(/^XDG_DESKTOP_DIR="(.+)"/m)?.[1]?.replace(/^\$HOME/, homedir())
}

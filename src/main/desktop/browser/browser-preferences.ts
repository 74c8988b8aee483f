import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** Number of the browser's own for "allow". */
const ALLOWED = 1

/**
 * The browser gives a page one file for each click and asks about the others, where nobody sees the question. "Export
 * all" is one click for many files. No command of the DevTools changes that, so it stands in the browser's preferences,
 * which may be written while it does not run.
 */
export function allowManyDownloads(sessionData: string): void {
  const file = join(sessionData, 'Default', 'Preferences')
  try {
    const preferences = JSON.parse(readPreferences(file))
    preferences.profile ??= {}
    preferences.profile.default_content_setting_values ??= {}
    const settings = preferences.profile.default_content_setting_values
    if (settings.automatic_downloads === ALLOWED) return
    settings.automatic_downloads = ALLOWED
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
    writeFileSync(file, JSON.stringify(preferences), { mode: 0o600 })
  } catch (error) {
    // The window matters more: a damaged file is replaced by the browser, and the next start tries again.
    console.warn('[Desktop] Several downloads at once will be asked about:', error)
  }
}

function readPreferences(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return '{}'
    throw error
  }
}

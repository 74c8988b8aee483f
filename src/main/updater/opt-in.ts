import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getDataDir } from '../data-directory.ts'

/** The page keeps this setting. Nothing but a plain yes has the application ask a server unasked. */
export async function wantsUpdateChecks(): Promise<boolean> {
  try {
    const settings = JSON.parse(await readFile(join(getDataDir(), 'settings.json'), 'utf8'))
    return settings['mendril-settings'].state.enableUpdateCheck === true
  } catch {
    return false
  }
}

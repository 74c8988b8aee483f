import { join } from 'node:path'
import { getDataDir } from '../data-directory.ts'
import { readUtf8 } from '../read-bytes.ts'

/** The page keeps this setting. Nothing but a plain yes has the application ask a server unasked. */
export async function wantsUpdateChecks(): Promise<boolean> {
  try {
    const settings = JSON.parse(await readUtf8(join(getDataDir(), 'settings.json')))
    return settings['mendril-settings'].state.enableUpdateCheck === true
  } catch {
    return false
  }
}

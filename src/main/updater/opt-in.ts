import { join } from 'node:path'
import { getDataDir } from '../data-directory.ts'
import { readUtf8 } from '../read-bytes.ts'

/** Reads a setting that the page keeps. Only with a plain yes does the application ask a server by itself. */
export async function wantsUpdateChecks(): Promise<boolean> {
  try {
    const settings = JSON.parse(await readUtf8(join(getDataDir(), 'settings.json')))
    return settings['mendril-settings'].state.enableUpdateCheck === true
  } catch {
    return false
  }
}

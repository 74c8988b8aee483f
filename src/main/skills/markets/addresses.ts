/** Where the markets are. `settings.json` may name others, under the keys below. */

import { join } from 'node:path'
import { getDataDir } from '../../data-directory.ts'
import { readUtf8 } from '../../read-bytes.ts'
import { unlessMissing } from '../../unless-missing.ts'
import { failure } from '../failure.ts'

const DEFAULTS = {
  /** The server on which the users of one company or team share skills. There is none until one is set. */
  skillsServerUrl: '',
  /** The directory of skills that lie in public repositories. */
  skillsMarketUrl: 'https://skillsmp.com',
  /** The host of the public repositories: its API, and the files themselves. */
  codeHostApiUrl: 'https://api.github.com',
  codeHostFilesUrl: 'https://raw.githubusercontent.com',
}

/** Read each time, so that a new address needs no restart. */
export async function findAddress(market: keyof typeof DEFAULTS): Promise<string> {
  const given = (market === 'skillsServerUrl' && process.env.SKILLS_API_URL) || (await readSetting(market))
  const address = given || DEFAULTS[market]
  if (!address) throw failure('NO_SERVER', 'No skills server is set.')
  if (!/^https?:$/.test(URL.parse(address)?.protocol ?? ''))
    throw new Error(`The address "${address}" in the settings is no web address.`)
  return address.replace(/\/+$/, '')
}

async function readSetting(key: string): Promise<string> {
  const text = await readUtf8(join(getDataDir(), 'settings.json')).catch(unlessMissing)
  try {
    const value = Object(JSON.parse(text || '{}'))[key]
    return typeof value === 'string' ? value.trim() : ''
  } catch {
    // The settings themselves tell the user that their file is damaged.
    return ''
  }
}

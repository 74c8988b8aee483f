/**
 * Settings of the browser that no command line knows. It reads them from files, which may be written while it does not run.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'

type Settings = Record<string, unknown>

const WANTED: Record<string, Settings> = {
  // The browser gives a page one file for each click and asks about the others, where nobody sees the question.
  // "Export all" is one click for many files. 1 is the browser's number for "allow".
  [join('Default', 'Preferences')]: {
    profile: {
      default_content_setting_values: { automatic_downloads: 1 },
      password_manager_enabled: false,
    },
    // The user's keys are kept by the host, where the system protects them, or not at all. The browser would offer to write
    // them into a file that anybody can read, and to fill them in elsewhere. Nor does it keep addresses and cards.
    credentials_enable_service: false,
    autofill: { profile_enabled: false, credit_card_enabled: false },
    translate: { enabled: false },
    // Turns off printing and links to selected text, which the browser's menu and keys offer: paper would show the whole
    // window, and a link would hold the address of this start.
    printing: { enabled: false },
    scroll_to_text_fragment_enabled: false,
  },
  // Lets the browser look up no names. The window needs only those below "localhost", which the browser knows by itself. A
  // look-up carries a text out, and a script in a preview can cause one by a call to another browser, which no policy of a
  // page forbids. So all look-ups go to an address where nobody listens.
  'Local State': { dns_over_https: { mode: 'secure', templates: 'https://127.0.0.1:9/dns-query' } },
}

export function setPreferences(sessionData: string): void {
  for (const [name, wanted] of Object.entries(WANTED)) {
    const file = join(sessionData, name)
    try {
      const found = read(file)
      const preferences = merge(found, wanted)
      if (isDeepStrictEqual(preferences, found)) continue
      mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
      writeFileSync(file, JSON.stringify(preferences), { mode: 0o600 })
    } catch (error) {
      // A full disk keeps nobody from their window; the next start tries again.
      console.warn(`[Desktop] The browser works without these settings, ${JSON.stringify(wanted)}:`, error)
    }
  }
}

/** A file that is damaged counts as none, as it does for the browser. */
function read(file: string): Settings {
  try {
    return asSettings(JSON.parse(readFileSync(file, 'utf8')))
  } catch (error) {
    if (error instanceof SyntaxError || (error as NodeJS.ErrnoException).code === 'ENOENT') return {}
    throw error
  }
}

const asSettings = (value: unknown): Settings =>
  value && typeof value === 'object' && !Array.isArray(value) ? (value as Settings) : {}

function merge(found: Settings, wanted: Settings): Settings {
  const merged = { ...found }
  for (const [name, value] of Object.entries(wanted))
    merged[name] = typeof value === 'object' ? merge(asSettings(found[name]), asSettings(value)) : value
  return merged
}

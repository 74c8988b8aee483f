/** The system's proxy settings, as they are by now. */
import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { ExchangeWords } from '#shared/services/api-proxy.ts'
import { readGnomeSettings, readKdeSettings, readMacSettings, readWindowsSettings } from './desktop-proxy.ts'
import { describeFailure, isSetUpFailure } from './failure.ts'
import { type ProxySettings, proxyFor, readEnvironment } from './proxy-rules.ts'

const execute = promisify(execFile)

/** Undefined where the way leads straight to the server. */
export const findProxy = async (address: URL): Promise<string | undefined> =>
  proxyFor(address, await settings())

const SCRIPTED =
  'The proxy of this system is chosen by a script, which is not run here. Name the proxy in the variable HTTPS_PROXY.'

/** Explains why a server could not be reached when a script chooses the proxy: perhaps only a proxy leads there. */
export async function tellOfScript(error: unknown): Promise<never> {
  const { isScripted } = await settings()
  if (!isScripted || !(error instanceof Error) || isSetUpFailure(error)) throw error
  throw Object.assign(error, {
    message: `${describeFailure(error)}. ${SCRIPTED}`,
    words: { reason: 'proxyScripted' } satisfies ExchangeWords,
  })
}

const settings = async () => readEnvironment(process.env) ?? (await desktopSettings())

const SETTINGS_KEPT_MS = 10_000
let desktop: { readAt: number; settings: Promise<ProxySettings> } | undefined

function desktopSettings(): Promise<ProxySettings> {
  if (!desktop || performance.now() - desktop.readAt > SETTINGS_KEPT_MS) {
    desktop = { readAt: performance.now(), settings: readDesktopSettings() }
  }
  return desktop.settings
}

async function readDesktopSettings(): Promise<ProxySettings> {
  try {
    return (await READERS[process.platform]?.()) ?? { bypass: [] }
  } catch (error) {
    // A desktop without these settings has no such command or file; anything else is worth knowing.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT')
      console.warn('[API Proxy] The proxy settings of the system could not be read:', error)
    return { bypass: [] }
  }
}

const run = async (command: string, ...args: string[]) =>
  (await execute(command, args, { timeout: 2000 })).stdout

const READERS: Partial<Record<NodeJS.Platform, () => Promise<ProxySettings>>> = {
  darwin: async () => readMacSettings(await run('scutil', '--proxy')),
  linux: async () => {
    const { XDG_CURRENT_DESKTOP = '', XDG_CONFIG_HOME } = process.env
    if (!/\bKDE\b/i.test(XDG_CURRENT_DESKTOP))
      return readGnomeSettings(await run('gsettings', 'list-recursively', 'org.gnome.system.proxy'))
    const folder = XDG_CONFIG_HOME || join(homedir(), '.config')
    return readKdeSettings(await readFile(join(folder, 'kioslaverc'), 'utf8'))
  },
  win32: async () => {
    const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings'
    return readWindowsSettings(await run('reg', 'query', key))
  },
}

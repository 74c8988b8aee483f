/** The system's proxy settings, as they are by now. */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import {
  type ProxySettings,
  proxyFor,
  readEnvironment,
  readGnomeSettings,
  readMacSettings,
  readWindowsSettings,
} from './proxy-rules.ts'

const run = promisify(execFile)

/** Undefined where the way leads straight to the server. */
export const findProxy = async (address: URL): Promise<string | undefined> =>
  proxyFor(address, readEnvironment(process.env) ?? (await desktopSettings()))

const SETTINGS_COMMANDS: Partial<
  Record<NodeJS.Platform, { command: string[]; read(output: string): ProxySettings }>
> = {
  darwin: { command: ['scutil', '--proxy'], read: readMacSettings },
  linux: { command: ['gsettings', 'list-recursively', 'org.gnome.system.proxy'], read: readGnomeSettings },
  win32: {
    command: ['reg', 'query', 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings'],
    read: readWindowsSettings,
  },
}

const SETTINGS_KEPT_MS = 10_000
let desktop: { readAt: number; settings: Promise<ProxySettings> } | undefined

function desktopSettings(): Promise<ProxySettings> {
  if (!desktop || performance.now() - desktop.readAt > SETTINGS_KEPT_MS) {
    desktop = { readAt: performance.now(), settings: readDesktopSettings() }
  }
  return desktop.settings
}

async function readDesktopSettings(): Promise<ProxySettings> {
  const source = SETTINGS_COMMANDS[process.platform]
  const [command, ...args] = source?.command ?? []
  if (!source || !command) return { bypass: [] }
  try {
    return source.read((await run(command, args, { timeout: 2000 })).stdout)
  } catch (error) {
    // A desktop without these settings has no such command; anything else is worth knowing.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT')
      console.warn('[API Proxy] The proxy settings of the system could not be read:', error)
    return { bypass: [] }
  }
}

/**
 * The user's servers, in `mcp-servers.json`. The values of `env` and `headers` are often keys: the file has only their
 * names. So it is with the keys within an address, which is a secret as a whole then.
 */
import { join } from 'node:path'
import type { McpServerConfig, McpServerPatch } from '#shared/services/mcp.ts'
import { fillUrlSecrets, takesUrlSecrets, urlToKeep } from '#shared/url-secrets.ts'
import { findBrowser, isProgram } from '../../../resources/skills-shared/find-browser.mjs'
import { getDataDir } from '../data-directory.ts'
import type { Host } from '../host.ts'
import { type JsonFile, openJsonFile } from '../json-file.ts'
import { openRecords } from '../records.ts'

const BROWSER_ID = 'playwright-browser-default'
/** An exact version: what is started here has the user's rights, and must not change by itself. */
const BROWSER = '@playwright/mcp@0.0.86'

/**
 * The browser's program answers with the names of files that the agent then reads. They show what the user has seen, so they
 * lie where nobody else reads them.
 */
const browserArgs = () => [
  ...[BROWSER, '--file-paths', 'absolute', '--output-dir', join(getDataDir(), 'browser')],
  ...['--output-max-size', '100000000'],
]

const startedAt = Date.now()

/** The servers of a new list, and of one from which the last server was removed. */
const listDefaults = (): McpServerConfig[] => [
  {
    id: BROWSER_ID,
    name: 'Browser',
    enabled: true,
    transport: 'stdio',
    command: 'npx',
    args: browserArgs(),
    description: 'Playwright 浏览器自动化 - 用于抓取需要 JS 渲染或用户交互的网页',
    createdAt: startedAt,
  },
]

/** Lists of earlier versions have the browser without its options. */
function mendBrowser(server: unknown): unknown {
  const { id, args } = Object(server)
  const isOld = id === BROWSER_ID && [args].flat().join(' ') === BROWSER
  return isOld ? { ...Object(server), args: browserArgs() } : server
}

/** Where the browser's program itself looks for Chrome on Linux. On other systems the window prefers Chrome, too. */
const CHROME = '/opt/google/chrome/chrome'

/**
 * Starts the browser's program with the browser that shows the window, unless its arguments name one. By itself it knows
 * only Chrome, which stays where it is installed: no other browser reads the sign-ins that it has kept.
 */
export function withBrowser(server: McpServerConfig): McpServerConfig {
  const { id, args = [] } = server
  const isOurs = id === BROWSER_ID && args.some((argument) => argument.startsWith('@playwright/mcp'))
  const hasChrome = !process.env.CHROMIUM_PATH && isProgram(CHROME)
  const browser = isOurs && !hasChrome ? findBrowser() : undefined
  const isChosen = args.some((argument) =>
    /^--(browser|executable-path|cdp-endpoint|config)\b/.test(argument),
  )
  return browser && !isChosen ? { ...server, args: [...args, '--executable-path', browser] } : server
}

const SECRET_FIELDS = ['env', 'headers'] as const

export function openServerList(host: Pick<Host, 'whenStopping'>) {
  const path = join(getDataDir(), 'mcp-servers.json')
  const stored = openJsonFile<unknown[]>(host, path, {
    empty: [],
    parse: (value) => (Array.isArray(value) ? value : undefined),
  })
  const orDefault = (servers: unknown[]) => (servers.length ? servers.map(mendBrowser) : listDefaults())
  const file: JsonFile<unknown[]> = {
    async read() {
      const servers = await stored.read()
      // Where the first list cannot be saved, as on a full disk, it is used all the same.
      if (!servers.length)
        await stored
          .change(orDefault)
          .catch((error) => console.error('[MCP] The first servers were not saved:', error))
      return orDefault(servers)
    },
    change: (edit) => stored.change((servers) => edit(orDefault(servers))),
  }
  return openRecords<McpServerConfig>({ file, owner: 'mcp', secretsOf, withSecrets })
}

function secretsOf(server: McpServerPatch): Record<string, string> {
  const secrets: Record<string, string> = {}
  for (const field of SECRET_FIELDS) {
    for (const [name, value] of pairsOf(server[field])) secrets[`${field} ${name}`] = value
  }
  const { url } = server
  if (typeof url === 'string' && takesUrlSecrets(url)) secrets.url = urlToKeep(url)
  return secrets
}

function withSecrets(server: McpServerConfig, values: Record<string, string>): McpServerConfig {
  const filled = complete(server)
  for (const field of SECRET_FIELDS) {
    const pairs = pairsOf(server[field])
    if (pairs.length) {
      filled[field] = Object.fromEntries(
        pairs.map(([name, value]) => [name, values[`${field} ${name}`] ?? value]),
      )
    }
  }
  if (server.url && values.url !== undefined) filled.url = fillUrlSecrets(server.url, values.url)
  return filled
}

/** People write the file by hand, without a name or with one text for all arguments. */
function complete({ name, args, ...server }: McpServerConfig): McpServerConfig {
  return { ...server, name: String(name ?? server.id), ...(args && { args: [args].flat().map(String) }) }
}

/** People who write the file by hand also write a port without quotes. */
function pairsOf(values: unknown): [string, string][] {
  if (typeof values !== 'object' || !values || Array.isArray(values)) return []
  return Object.entries(values).map(([name, value]) => [name, String(value ?? '')])
}

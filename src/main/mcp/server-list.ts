/**
 * The user's servers, in `mcp-servers.json`. The values of `env` and `headers` are often keys: the file has only their
 * names, and the protected storage what they hold. So it is with the keys within an address.
 */
import { join } from 'node:path'
import type { McpServerConfig, McpServerPatch } from '#shared/services/mcp.ts'
import { hideUrlSecrets, takesUrlSecrets } from '#shared/url-secrets.ts'
import { getDataDir } from '../data-directory.ts'
import type { Host } from '../host.ts'
import { deleteSecret, readSecret, writeSecret } from '../ipc/secrets/secrets.ts'
import { openJsonFile } from '../json-file.ts'

/** Also what a list begins with from which the last server was removed. */
const DEFAULT_MCP_SERVERS: McpServerConfig[] = [
  {
    id: 'playwright-browser-default',
    name: 'Browser',
    enabled: true,
    transport: 'stdio',
    command: 'npx',
    // An exact version: what is started here has the user's rights, and must not change by itself.
    args: ['@playwright/mcp@0.0.86'],
    description: 'Playwright 浏览器自动化 - 用于抓取需要 JS 渲染或用户交互的网页',
    createdAt: Date.now(),
  },
]

const SECRET_FIELDS = ['env', 'headers'] as const
type SecretField = (typeof SECRET_FIELDS)[number]

export function openServerList(host: Pick<Host, 'whenStopping'>) {
  const path = join(getDataDir(), 'mcp-servers.json')
  const file = openJsonFile<McpServerConfig[]>(host, path, { empty: [], parse: asServers })

  const read = async (): Promise<McpServerConfig[]> => {
    const stored = await file.read()
    if (stored.length) return stored
    await file.change((servers) => (servers.length ? servers : DEFAULT_MCP_SERVERS))
    return file.read()
  }

  /** False when there is no such server. */
  const update = async (id: string, patch: McpServerPatch): Promise<boolean> => {
    const before = (await read()).find((server) => server.id === id)
    if (!before) return false
    const kept = await putSecretsAway({ ...patch, id }, before)
    await file.change((servers) => {
      const index = servers.findIndex((server) => server.id === id)
      return servers.map((server, place) => (place === index ? withoutNull({ ...server, ...kept }) : server))
    })
    return true
  }

  return {
    /** Without their secrets, which only a protected storage that is open tells. */
    read,

    async readWithSecrets(): Promise<McpServerConfig[]> {
      const servers: McpServerConfig[] = []
      // One after the other: a locked storage asks the user to open it, and the first refusal ends it.
      for (const server of await read()) {
        const filled = await fillSecrets(server)
        servers.push(filled)
        if (hasPlainSecrets(server)) await update(server.id, secretsOf(filled))
      }
      return servers
    },

    async find(id: string): Promise<McpServerConfig | undefined> {
      const server = (await read()).find((known) => known.id === id)
      return server && fillSecrets(server)
    },

    async add(server: McpServerConfig): Promise<void> {
      await read()
      const kept = await putSecretsAway(server)
      await file.change((servers) => [...servers, kept])
    },

    update,

    async remove(id: string): Promise<void> {
      const removed = (await read()).filter((server) => server.id === id)
      await file.change((servers) => servers.filter((server) => server.id !== id))
      for (const server of removed) {
        // What a locked storage keeps for a server that is gone harms nobody.
        await putSecretsAway({ id, env: null, headers: null, url: null }, server).catch((error) =>
          console.error('[MCP] Secrets of a removed server are left:', error),
        )
      }
    },
  }
}

const secretName = (id: string, field: SecretField, name: string) => ({
  owner: `mcp ${id}`,
  field: `${field} ${name}`,
})

/** The whole address. */
const urlSecretName = (id: string) => ({ owner: `mcp ${id}`, field: 'url' })

const secretsOf = ({ env, headers, url }: McpServerConfig): McpServerPatch => ({
  ...(env && { env }),
  ...(headers && { headers }),
  ...(url && { url }),
})

/** An earlier version wrote them into the file, and people do it by hand. */
const hasPlainSecrets = ({ env, headers, url }: McpServerConfig) =>
  Object.values({ ...env, ...headers }).some((value) => value !== '') || hasPlainUrlSecrets(url)

const hasPlainUrlSecrets = (url: string | null | undefined) =>
  Boolean(url) && hideUrlSecrets(url ?? '') !== url

async function fillSecrets(server: McpServerConfig): Promise<McpServerConfig> {
  const filled = { ...server }
  for (const field of SECRET_FIELDS) {
    const values = server[field]
    if (!values) continue
    filled[field] = {}
    for (const [name, left] of Object.entries(values)) {
      // A value that somebody has written into the file is newer than the stored one.
      filled[field][name] = left || ((await readSecret(secretName(server.id, field, name))) ?? '')
    }
  }
  if (server.url) filled.url = await fillUrl(server.id, server.url)
  return filled
}

async function fillUrl(id: string, url: string): Promise<string> {
  if (!takesUrlSecrets(url) || hasPlainUrlSecrets(url)) return url
  const stored = await readSecret(urlSecretName(id))
  // Who has changed the address in the file may have given it to another server, which must not get the key.
  return stored && hideUrlSecrets(stored) === url ? stored : url
}

/** Answers what the file may hold, and forgets the values of names that `before` had and that are gone. */
async function putSecretsAway<Fields extends McpServerPatch & { id: string }>(
  fields: Fields,
  before?: McpServerConfig,
): Promise<Fields> {
  const kept = { ...fields }
  for (const field of SECRET_FIELDS) {
    const values = fields[field]
    if (values === undefined) continue
    const names: Record<string, string> = {}
    for (const [name, value] of Object.entries(values ?? {})) {
      const isKept = await writeSecret(secretName(fields.id, field, name), value)
      // Without a protected storage, what was in the file already has no other lasting place.
      names[name] = !isKept && before?.[field]?.[name] ? value : ''
    }
    for (const name of Object.keys(before?.[field] ?? {})) {
      if (!Object.hasOwn(names, name)) await deleteSecret(secretName(fields.id, field, name))
    }
    kept[field] = values && names
  }
  if (fields.url !== undefined) kept.url = await putUrlAway(fields.id, fields.url, before?.url)
  return kept
}

async function putUrlAway(
  id: string,
  url: string | null,
  before: string | undefined,
): Promise<string | null> {
  if (url && hasPlainUrlSecrets(url)) {
    const isKept = await writeSecret(urlSecretName(id), url)
    return !isKept && hasPlainUrlSecrets(before) ? url : hideUrlSecrets(url)
  }
  if (before && takesUrlSecrets(before)) await deleteSecret(urlSecretName(id))
  return url
}

function asServers(value: unknown): McpServerConfig[] | undefined {
  const isList = Array.isArray(value) && value.every((server) => typeof Object(server).id === 'string')
  return isList ? value : undefined
}

function withoutNull(server: object): McpServerConfig {
  return Object.fromEntries(Object.entries(server).filter(([, value]) => value !== null)) as McpServerConfig
}

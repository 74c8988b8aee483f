/**
 * The user's servers and their groups, in `ssh.json`, which people also write by hand: an entry that cannot be read is
 * not listed, and stays in the file as it is. Passwords and passphrases stand in the protected storage.
 */
import { unwatchFile, watchFile } from 'node:fs'
import { access } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { errorMessage } from '#shared/error-message.ts'
import type { SshConnection, SshConnectionChange, SshGroup } from '#shared/services/ssh.ts'
import { getDataDir } from '../data-directory.ts'
import type { Host } from '../host.ts'
import { type JsonFile, openJsonFile } from '../json-file.ts'
import { readUtf8 } from '../read-bytes.ts'
import { openRecords } from '../records.ts'
import { unlessMissing } from '../unless-missing.ts'

export interface SavedConnection extends SshConnection {
  /** Read only when a sign-in needs them: a protected storage that is locked asks the user to open it. */
  readSecrets(): Promise<Secrets>
}

export interface Secrets {
  password: string
  passphrase: string
}

type Fields = Record<string, unknown>
/** A server or a group as it stands in the file, where anybody may have written it. */
type Entry = { id: string } & Fields
type Part = 'groups' | 'connections'

const WATCH_MS = 1000

export function openConnectionList(
  host: Pick<Host, 'whenStopping'>,
  /** Called after every change, whether it was made in the window or in the file. */
  onChange: (connections: SshConnection[]) => void,
) {
  const path = join(getDataDir(), 'ssh.json')
  const file = openJsonFile<Fields>(host, path, { empty: {}, parse: asFields, keepsLast: true })
  const groups = openRecords<Entry>({
    file: partOf(file, 'groups'),
    owner: 'ssh-group',
    secretsOf: () => ({}),
    withSecrets: (group) => group,
  })
  const connections = openRecords<Entry>({
    file: partOf(file, 'connections'),
    owner: 'ssh',
    secretsOf: ({ password, passphrase }) => ({
      password: secretIn(password),
      passphrase: secretIn(passphrase),
    }),
    // An empty secret is stored elsewhere, or there is none. Either way, the file gets no field for it.
    withSecrets: (entry, secrets) =>
      Object.fromEntries(
        Object.entries({ ...entry, ...secrets }).filter(([name]) => secrets[name] !== ''),
      ) as Entry,
  })
  /** Moves passwords from the file to the protected storage: the user or an earlier version may have written them there. */
  const putSecretsAway = async () => {
    for (const { id, password, passphrase } of await connections.read()) {
      if (password || passphrase) await connections.update(id, { password, passphrase })
    }
  }

  const listGroups = async () => arrange(await groups.read(), readGroup)
  const listConnections = async () => arrange(await connections.read(), readConnection)

  let known: string | undefined
  const tellChange = async () => {
    const listed = await listConnections()
    const content = JSON.stringify([await listGroups(), listed])
    if (content === known) return
    const isFirst = known === undefined
    known = content
    if (!isFirst) onChange(listed)
  }
  const look = async () => {
    try {
      await putSecretsAway()
    } catch (error) {
      // The protected storage may be locked. The passwords can still be read from the file.
      console.error('[SSH Config] A password stays in the file:', errorMessage(error))
    }
    await tellChange().catch((error) => console.error('[SSH Config]', error))
  }
  const ready = takeOverOldFile(file, path).then(look)
  // Polls the path, since editors put a new file in the place of the old one.
  watchFile(path, { interval: WATCH_MS, persistent: false }, look)
  host.whenStopping('ssh sessions', () => unwatchFile(path))

  const afterwards = async (change: Promise<unknown>) => {
    await change
    await tellChange()
  }
  const now = () => ({ updatedAt: Date.now() })

  return {
    async listGroups() {
      await ready
      return listGroups()
    },
    async listConnections() {
      await ready
      return listConnections()
    },

    async findConnection(id: string): Promise<SavedConnection | undefined> {
      const found = (await listConnections()).find((connection) => connection.id === id)
      if (!found) return undefined
      return {
        ...found,
        async readSecrets() {
          const entry = await connections.find(id)
          return { password: asText(entry?.password) ?? '', passphrase: asText(entry?.passphrase) ?? '' }
        },
      }
    },

    async createGroup({ id, ...fields }: { id: string; name: string; sortOrder?: number }) {
      await groups.remove(id)
      await afterwards(groups.add({ id, sortOrder: 0, ...fields, createdAt: Date.now(), ...now() }))
    },
    updateGroup: ({ id, ...patch }: { id: string; name?: string; sortOrder?: number }) =>
      afterwards(groups.update(id, { ...patch, ...now() })),
    async deleteGroup(id: string) {
      await connections.change((entries) =>
        entries.map((entry) => (entry.groupId === id ? { ...entry, groupId: null } : entry)),
      )
      await afterwards(groups.remove(id))
    },

    async createConnection({ id, ...fields }: { id: string } & SshConnectionChange) {
      await connections.remove(id)
      await afterwards(connections.add({ id, ...fields, createdAt: Date.now(), ...now() }))
    },
    updateConnection: ({ id, ...patch }: { id: string } & SshConnectionChange) =>
      afterwards(connections.update(id, { ...patch, ...now() })),
    deleteConnection: (id: string) => afterwards(connections.remove(id)),
    noteUse: (id: string) => afterwards(connections.update(id, { lastConnectedAt: Date.now() })),
  }
}

export type ConnectionList = ReturnType<typeof openConnectionList>

function partOf(file: JsonFile<Fields>, name: Part): JsonFile<unknown[]> {
  const listIn = ({ ssh }: Fields): unknown[] => {
    const list = asFields(ssh)?.[name]
    return Array.isArray(list) ? list : []
  }
  return {
    read: async () => listIn(await file.read()),
    // Everything else in the file stays, since the user may have written it.
    change: (edit) =>
      file.change((content) => ({
        ...content,
        ssh: { ...asFields(content.ssh), [name]: edit(listIn(content)) },
      })),
  }
}

/** Of several entries with the same id, the first one counts. */
function arrange<Item extends { id: string; sortOrder: number }>(
  entries: Entry[],
  read: (entry: Entry) => Item | undefined,
): Item[] {
  const items = new Map<string, Item>()
  for (const entry of entries) {
    const item = read(entry)
    if (item && !items.has(item.id)) items.set(item.id, item)
  }
  return [...items.values()].sort((one, other) => one.sortOrder - other.sortOrder)
}

function readGroup(entry: Entry): SshGroup | undefined {
  const name = asText(entry.name)
  return name ? { id: entry.id, name, ...readPlace(entry) } : undefined
}

function readConnection(entry: Entry): SshConnection | undefined {
  const [name, host, username] = [asText(entry.name), asText(entry.host), asText(entry.username)]
  if (!name || !host || !username) return undefined
  const { authType } = entry
  const text = (value: unknown) => asText(value) ?? null
  return {
    id: entry.id,
    groupId: text(entry.groupId),
    name,
    host,
    port: asNumber(entry.port) ?? 22,
    username,
    authType: authType === 'privateKey' || authType === 'agent' ? authType : 'password',
    privateKeyPath: text(entry.privateKeyPath),
    startupCommand: text(entry.startupCommand),
    defaultDirectory: text(entry.defaultDirectory),
    proxyJump: text(entry.proxyJump),
    keepAliveInterval: asNumber(entry.keepAliveInterval) ?? 60,
    lastConnectedAt: asNumber(entry.lastConnectedAt) ?? null,
    ...readPlace(entry),
  }
}

function readPlace({ sortOrder, createdAt, updatedAt }: Entry) {
  const created = asNumber(createdAt) ?? 0
  return {
    sortOrder: asNumber(sortOrder) ?? 0,
    createdAt: created,
    updatedAt: asNumber(updatedAt) ?? created,
  }
}

function asFields(value: unknown): Fields | undefined {
  return typeof value === 'object' && value && !Array.isArray(value) ? (value as Fields) : undefined
}

const asText = (value: unknown) => (typeof value === 'string' ? value : undefined)

/** Null deletes the stored secret. */
const secretIn = (value: unknown) => (value === null ? null : asText(value))

/** People who edit the file often write a number between quotes. */
function asNumber(value: unknown): number | undefined {
  const isNumber = typeof value === 'number' || (typeof value === 'string' && /^\d+$/.test(value))
  return isNumber && Number.isFinite(Number(value)) ? Number(value) : undefined
}

/** Earlier versions kept the servers in another file, which stays as it is. */
async function takeOverOldFile(file: JsonFile<Fields>, path: string): Promise<void> {
  try {
    if (await access(path).then(() => true, unlessMissing)) return
    const text = await readUtf8(join(homedir(), '.quorvane.json')).catch(unlessMissing)
    const ssh = text && asFields(JSON.parse(text))?.ssh
    if (!ssh) return
    await file.change((content) => ({ ...content, ssh }))
    console.log('[SSH Config] Migrated old config from ~/.quorvane.json to ~/.Zenthari/ssh.json')
  } catch (error) {
    console.error('[SSH Config] Failed to migrate old config:', error)
  }
}

/** Opens lines to the saved connections, and keeps the one for files and commands of each. */
import type { ChangedHostKey, OnServer, SshConnection } from '#shared/services/ssh.ts'
import { addressOf } from '#shared/ssh-address.ts'
import { findAgentPath } from './agent-path.ts'
import type { ConnectionList, SavedConnection } from './connection-list.ts'
import { ConnectionFailure, leadsElsewhere, type Words } from './failure.ts'
import { type HostAddress, rememberKey } from './known-hosts.ts'
import type { Line } from './line.ts'
import { Server } from './server.ts'
import type { Account } from './sign-in.ts'

interface Options {
  list: ConnectionList
  onChangedKey(key: ChangedHostKey): void
}

/** The fields that lead to another place or another user when they change. */
const WAY = ['host', 'port', 'username', 'authType', 'privateKeyPath', 'proxyJump'] as const

export function createLines({ list, onChangedKey }: Options) {
  /** By connection id. `connection` is as it was when the line was last opened. */
  const servers = new Map<string, { server: Server; connection?: SshConnection }>()
  /** Keys that servers have shown in place of the known ones, by their fingerprints. */
  const refusedKeys = new Map<string, Buffer>()

  const find = async (connectionId: string): Promise<SavedConnection> => {
    const connection = await list.findConnection(connectionId)
    if (connection) return connection
    throw new ConnectionFailure('NO_CONNECTION', 'Connection not found')
  }

  const open = async (connection: SavedConnection, signal = new AbortController().signal): Promise<Line> => {
    // Loaded on first use: `ssh2` is large, and listing the connections does not need it.
    const { openLine } = await import('./line.ts')
    return openLine({
      accounts: [...(await findJumpHosts(connection, list)), connection],
      keepAliveInterval: connection.keepAliveInterval,
      signal,
      onChangedKey({ blob, ...key }) {
        refusedKeys.set(key.now, blob)
        onChangedKey({ connectionId: connection.id, ...key })
      },
    })
  }

  /** Opens a line for a terminal or a test. Once that has signed in, files and commands may try again as well. */
  const openOwn = async (connectionId: string, signal?: AbortSignal): Promise<Line> => {
    const line = await open(await find(connectionId), signal)
    servers.get(connectionId)?.server.tryAgain()
    return line
  }

  return {
    open: openOwn,
    find,

    /** Fails with the reason when the user cannot sign in. */
    async test({ id }: { id: string }, signal: AbortSignal): Promise<void> {
      const line = await openOwn(id, signal)
      line.end()
    },

    server(connectionId: string): Server {
      const known = servers.get(connectionId)
      if (known) return known.server
      const entry: { server: Server; connection?: SshConnection } = {
        server: new Server(async () => {
          const connection = await find(connectionId)
          const before = entry.connection && addressOf(entry.connection)
          if (before && before !== addressOf(connection)) throw leadsElsewhere(before, addressOf(connection))
          entry.connection = connection
          return open(connection)
        }),
      }
      servers.set(connectionId, entry)
      return entry.server
    },

    /** Fails when the connection leads elsewhere than it did when the work began: the user may have edited it since. */
    async expectAddress({ connectionId, address }: OnServer): Promise<void> {
      const now = address && addressOf(await find(connectionId))
      if (now && now !== address) throw leadsElsewhere(address, now)
    },

    /** A line of its own for something large: on the shared one, small requests would wait behind megabytes. */
    transfer: (connectionId: string, signal: AbortSignal): Server =>
      new Server(async () => open(await find(connectionId), signal)),

    /**
     * Ends the lines of connections that were deleted, or that now lead to another place or user: files must not go to the
     * old server and commands to the new one.
     */
    follow(connections: SshConnection[]): void {
      for (const [id, { server, connection: before }] of servers) {
        const connection = connections.find((one) => one.id === id)
        if (!connection || !before || wayTo(connection) !== wayTo(before)) server.end()
        else if (connection.updatedAt !== before.updatedAt) server.tryAgain()
        // Work that still goes on there keeps the old `Server`, which never connects to another address.
        if (!connection || (before && addressOf(connection) !== addressOf(before))) servers.delete(id)
      }
    },

    async trustHostKey({
      host,
      port,
      key,
      isOneOfSeveral,
    }: HostAddress & { key: string; isOneOfSeveral?: boolean }): Promise<void> {
      const blob = refusedKeys.get(key)
      if (!blob) throw new Error('No server has shown this key.')
      await rememberKey({ host, port }, blob, isOneOfSeveral)
    },

    endAll(): void {
      for (const { server } of servers.values()) server.end()
    },
  }
}

export type Lines = ReturnType<typeof createLines>

const wayTo = (connection: SshConnection) => JSON.stringify(WAY.map((name) => connection[name]))

/**
 * `proxyJump` is written as "user@host:port", several with commas between them. No jump host ever gets the password of the
 * server behind it.
 */
async function findJumpHosts(connection: SavedConnection, list: ConnectionList): Promise<Account[]> {
  const saved = await list.listConnections()
  const accounts: Account[] = []
  for (const text of connection.proxyJump?.split(',') ?? []) {
    if (!text.trim()) continue
    const [, user, bracketed, plain, number] =
      text.trim().match(/^(?:([^@]+)@)?(?:\[([^\]]+)\]|([^:@]+))(?::(\d+))?$/) ?? []
    const host = bracketed ?? plain
    if (!host) {
      const reason = `"${text.trim()}" is no jump host such as "user@host:22".`
      throw new ConnectionFailure('UNREACHABLE', reason, { reason: 'noJumpHost', text: text.trim() })
    }
    const [username, port] = [user ?? connection.username, Number(number ?? 22)]
    const own = saved.find((one) => one.host === host && one.port === port && one.username === username)
    const account = (own && (await list.findConnection(own.id))) ?? signInOf(connection)
    if (!account) {
      const reason = `There is no way to sign in to the jump host: save a connection for ${username}@${host}:${port}.`
      const words: Words = { reason: 'jumpHostNotSaved', user: username, host, port }
      throw new ConnectionFailure('SIGN_IN_MISSING', reason, words)
    }
    accounts.push({ ...account, host, port, username })
  }
  return accounts
}

/**
 * How to sign in to a jump host for which no connection is saved: like to the server behind it, but only with a key. That
 * proves who the user is, and tells nobody a secret.
 */
function signInOf(connection: SavedConnection): Account | undefined {
  if (connection.authType === 'privateKey') return connection
  return findAgentPath() ? { ...connection, authType: 'agent' } : undefined
}

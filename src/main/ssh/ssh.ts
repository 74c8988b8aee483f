import type { Served } from '#shared/channel/names.ts'
import { errorMessage } from '#shared/error-message.ts'
import { doing } from '../answering.ts'
import type { Host } from '../host.ts'
import { openConnectionList } from './connection-list.ts'

export function registerSshHandlers(host: Host): void {
  const { channel, whenStopping } = host
  const list = openConnectionList(host, async (connections) => {
    channel.emit('SshService.configChanged', {})
    ;(await loading)?.lines.follow(connections)
  })

  /** The client waits for the first connection: to list them needs none. */
  let loading: ReturnType<typeof load> | undefined
  const load = async () => {
    const [{ createLines }, { createTerminals }] = await Promise.all([
      import('./lines.ts'),
      import('./terminals.ts'),
    ])
    const lines = createLines({ list, onChangedKey: (key) => channel.emit('SshService.hostKeyChanged', key) })
    return { lines, terminals: createTerminals(host, lines, list) }
  }
  type Remote = Awaited<ReturnType<typeof load>>
  const remote =
    <Args extends unknown[], Answer>(find: (remote: Remote) => (...args: Args) => Answer) =>
    async (...args: Args): Promise<Awaited<Answer>> => {
      loading ??= load()
      return await find(await loading)(...args)
    }
  whenStopping('ssh sessions', async () => {
    const { lines, terminals } = (await loading) ?? {}
    terminals?.endAll()
    lines?.endAll()
  })

  channel.serve('SshService', {
    listGroups: list.listGroups,
    listConnections: list.listConnections,
    createGroup: attempt(list.createGroup),
    updateGroup: attempt(list.updateGroup),
    deleteGroup: attempt(({ id }) => list.deleteGroup(id)),
    createConnection: attempt(list.createConnection),
    updateConnection: attempt(list.updateConnection),
    deleteConnection: attempt(async ({ id }) => {
      ;(await loading)?.terminals.endAll(id)
      await list.deleteConnection(id)
    }),
    testConnection: attempt(remote(({ lines }) => lines.test)),
    trustHostKey: attempt(remote(({ lines }) => lines.trustHostKey)),

    connect: attempt(remote(({ terminals }) => terminals.connect)),
    disconnect: remote(({ terminals }) => terminals.disconnect),
    listSessions: async () => (await loading)?.terminals.listSessions() ?? [],
    sendInput: remote(({ terminals }) => terminals.sendInput),
    resizeTerminal: remote(({ terminals }) => terminals.resizeTerminal),
    watchTerminal: remote(({ terminals }) => terminals.watchTerminal),
    unwatchTerminal: remote(({ terminals }) => terminals.unwatchTerminal),
    confirmOutput: remote(({ terminals }) => terminals.confirmOutput),
  } as unknown as Served<'SshService'>)
}

const attempt = <Args extends unknown[]>(operation: (...args: Args) => Promise<unknown>) =>
  doing(operation, errorMessage)

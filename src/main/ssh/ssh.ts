import type { Served } from '#shared/channel/names.ts'
import { errorMessage } from '#shared/error-message.ts'
import { doing } from '../answering.ts'
import type { Host } from '../host.ts'
import { createServerCommands } from './commands.ts'
import { openConnectionList } from './connection-list.ts'
import { createServerFiles, openFileSource } from './files.ts'
import { createLines } from './lines.ts'
import { createTerminals } from './terminals.ts'

export function registerSshHandlers(host: Host): void {
  const { channel, previews, whenStopping } = host
  const list = openConnectionList(host, (connections) => {
    lines.follow(connections)
    channel.emit('SshService.configChanged', {})
  })
  const lines = createLines({
    list,
    onChangedKey: (key) => channel.emit('SshService.hostKeyChanged', key),
  })
  const { endAll, ...terminals } = createTerminals(host, lines, list)
  whenStopping('ssh sessions', () => {
    endAll()
    lines.endAll()
  })
  previews.readServers((connectionId) => openFileSource(lines.server(connectionId)))

  channel.serve('SshService', {
    listGroups: list.listGroups,
    listConnections: list.listConnections,
    createGroup: attempting(list.createGroup),
    updateGroup: attempting(list.updateGroup),
    deleteGroup: attempting(({ id }) => list.deleteGroup(id)),
    createConnection: attempting(list.createConnection),
    updateConnection: attempting(list.updateConnection),
    deleteConnection: attempting(async ({ id }) => {
      endAll(id)
      await list.deleteConnection(id)
    }),
    testConnection: attempting(lines.test),
    trustHostKey: attempting(lines.trustHostKey),

    ...terminals,
    connect: attempting(terminals.connect),
    ...createServerFiles(lines),
    ...createServerCommands(host, lines),
  } as unknown as Served<'SshService'>)
}

/** These failures are read by the user, and not by a model that has to tell them from a text. */
const attempting = <Args extends unknown[]>(operation: (...args: Args) => Promise<unknown>) =>
  doing(operation, errorMessage)

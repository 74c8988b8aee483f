/*
 * Puts the parts of the SSH service together and serves them on the host's channel. The list of
 * saved connections is the base, the lines to the servers are built on it, and terminals,
 * commands, uploads and files all share those lines. A change in the list goes back to the lines
 * and then out as an event. Most operations are wrapped so that a failure becomes an answer with a
 * message.
 */
import { errorMessage } from '#shared/error-message.ts'
import type { OnServer } from '#shared/services/ssh.ts'
import { answering, doing } from '../answering.ts'
import type { Host } from '../host.ts'
import { createServerCommands } from './commands.ts'
import { openConnectionList } from './connection-list.ts'
import { createServerFiles, openFileSource } from './files.ts'
import { createLines, type Lines } from './lines.ts'
import { createTerminals } from './terminals.ts'
import { downloadFile, installPublicKey, zipDir } from './transfers.ts'
import { createUploads } from './uploads.ts'

export function registerSshHandlers(host: Host): void {
  const { channel, previews, whenStopping } = host
  // The callback uses `lines`, which is declared only below, so the list must not call it before
  // `createLines` has returned.
  const list = openConnectionList(host, (connections) => {
    lines.follow(connections)
    channel.emit('SshService.configChanged', {})
  })
  const lines = createLines({
    list,
    onChangedKey: (key) => channel.emit('SshService.hostKeyChanged', key),
  })
  // `endAll` is taken out because the rest is spread into the served operations, and it is not
  // meant to be called over the channel. The same holds for the commands below.
  const { endAll, ...terminals } = createTerminals(host, lines, list)
  const { endAll: endCommands, ...commands } = createServerCommands(host, lines)
  const uploads = createUploads(host, lines)
  // The lines go last: ending a command on a server takes a further command over the same line.
  whenStopping('ssh sessions', async () => {
    endAll()
    await Promise.all([endCommands(), uploads.cancelAll()])
    lines.endAll()
  })
  previews.readServers((connectionId) => openFileSource(lines.server(connectionId)))

  // Where a name occurs twice, the later one counts. `connect` therefore has to stand after
  // `...terminals`, or its unwrapped form would be served.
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
      // Comes before the connection is deleted, since the uploads need it to remove what they have left on the server.
      await uploads.cancelAll(id)
      await list.deleteConnection(id)
    }),
    testConnection: attempting(lines.test),
    trustHostKey: attempting(lines.trustHostKey),

    ...terminals,
    connect: attempting(terminals.connect),
    ...atOneAddress(lines, createServerFiles(lines)),
    ...commands,

    startUpload: attempting(uploads.startUpload),
    cancelUpload: attempting(uploads.cancelUpload),
    downloadFile: attempting((request, signal) => downloadFile(lines, request, signal)),
    zipDir: answering((request, signal) => zipDir(lines, request, signal), errorMessage),
    installPublicKey: attempting((request) => installPublicKey(lines, request)),
  })
}

/** For operations whose failures are read by the user, and not by a model that has to tell them from a text. */
const attempting = <Args extends unknown[]>(operation: (...args: Args) => Promise<unknown>) =>
  doing(operation, errorMessage)

/**
 * Puts a check of the address before each operation and keeps the names. The operations are called
 * without their object, so they must not use `this`. The compiler does not check that each takes
 * an `OnServer` request, since `Object.entries` loses the types here.
 */
function atOneAddress<Operations extends object>(lines: Lines, operations: Operations): Operations {
  const guarded = Object.entries(operations).map(([name, operation]) => [
    name,
    answering(async (request: OnServer, signal: AbortSignal) => {
      // Awaited first, so that a mismatch is answered as a failure and the operation never starts.
      await lines.expectAddress(request)
      return operation(request, signal)
    }),
  ])
  return Object.fromEntries(guarded)
}

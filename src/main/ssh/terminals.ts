/*
 * Keeps the terminals by session id and passes what is asked about a session on to its `Terminal`.
 * A terminal is made when its id is first connected, stays in the map while its line is lost, and
 * leaves it once its status is `disconnected`; after that the same id begins a new one. Statuses
 * and output travel the other way, over the channel of the host.
 */
import type { Done, OrFailed } from '#shared/answers.ts'
import type { OnServer, TerminalOutput } from '#shared/services/ssh.ts'
import type { Host } from '../host.ts'
import type { ConnectionList } from './connection-list.ts'
import type { Lines } from './lines.ts'
import { Terminal, type TerminalSize } from './terminal.ts'

export function createTerminals({ channel }: Host, lines: Lines, list: ConnectionList) {
  const terminals = new Map<string, Terminal>()

  const create = (id: string, connectionId: string): Terminal => {
    const terminal = new Terminal({
      id,
      connectionId,
      async open(signal) {
        // Has to come before the line is opened. A terminal that has had a shell carries its
        // address, and must not go on at another one; before the first shell the address is
        // undefined.
        await lines.expectAddress({ connectionId, address: terminal.info.address })
        const connection = await lines.find(connectionId)
        const line = await lines.open(connectionId, signal)
        // Only the list of connections shows the last use, so a terminal opens even when it cannot be noted.
        list.noteUse(connectionId).catch((error) => console.error('[SSH Config]', error))
        return { line, connection }
      },
      tellStatus(status) {
        // An ended terminal cannot be connected again, as its abort signal stays aborted, so its
        // id is set free.
        if (status.status === 'disconnected') terminals.delete(id)
        channel.emit('SshService.sessionStatus', status)
      },
      send: (output) => channel.emit('SshService.terminalOutput', { sessionId: id, ...output }),
    })
    terminals.set(id, terminal)
    return terminal
  }
  // The next page has views of its own.
  channel.onPageLeft(() => {
    // The shells run on; only their output is no longer sent to a view.
    for (const terminal of terminals.values()) terminal.output.unwatch()
  })

  type Of<Args = unknown> = Args & { sessionId: string }
  return {
    async connect({ sessionId, connectionId }: Of<OnServer>, signal: AbortSignal): Promise<void> {
      // For a session that exists, the given `connectionId` is not looked at: it keeps the one it
      // was made with.
      const terminal = terminals.get(sessionId) ?? create(sessionId, connectionId)
      await terminal.connect(signal)
    },
    disconnect({ sessionId }: Of): Done {
      terminals.get(sessionId)?.end()
      return { success: true }
    },
    listSessions: () => [...terminals.values()].map(({ info }) => info),
    sendInput: ({ sessionId, data }: Of<{ data: string | Uint8Array }>) =>
      terminals.get(sessionId)?.write(data),
    resizeTerminal: ({ sessionId, ...size }: Of<TerminalSize>) => terminals.get(sessionId)?.resize(size),
    watchTerminal: ({ sessionId }: Of): OrFailed<TerminalOutput> =>
      terminals.get(sessionId)?.output.watch() ?? { error: 'Session not found' },
    unwatchTerminal: ({ sessionId }: Of) => terminals.get(sessionId)?.output.unwatch(),
    confirmOutput: ({ sessionId, end }: Of<{ end: number }>) => terminals.get(sessionId)?.output.confirm(end),

    endAll(connectionId?: string): void {
      // `end` removes the terminal from this map during the loop, which a `Map` allows without
      // skipping others.
      for (const terminal of terminals.values()) {
        if (!connectionId || terminal.info.connectionId === connectionId) terminal.end()
      }
    },
  }
}

/**
 * An SSH server of whose words none can be trusted: its files have other sizes than it says, its lists and outputs have no
 * end. The first part of a path names the way in which it lies, also for a path in a command. Terminals get one way after
 * another.
 */
import { once } from 'node:events'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import ssh2, { type Attributes, type Connection, type ServerChannel, type SFTPWrapper } from 'ssh2'
import { pour } from '../odd-web-server.ts'

const MB = 1024 * 1024
const { STATUS_CODE } = ssh2.utils.sftp

interface Way {
  /** The size that the server states for a file. */
  size: number
  /** The most bytes of a file that the server sends at once. Without a number, it never answers whoever reads one. */
  piece?: number
  /** How many names the server lists in a folder. */
  names: number
  nameOf?: (place: number) => string
  /** What each command prints without end. */
  prints?: string
  /** Commands are accepted, but never begin. */
  isStuck?: boolean
}

const PIECE = 255 * 1024
/** More output than anybody wants to read, but soon over for a host that reads all of it. */
const MOST_PRINTED = 100 * MB
const ENDLESS = 3_000_000
const ODD_NAMES = ['', '.', '..', '../../up', '/root', 'a/b', 'a\0b', '\n', 'x'.repeat(100_000), '\ud800']

const ways = {
  endless: { size: 10, piece: PIECE, names: ENDLESS, prints: 'x' },
  vast: { size: 1e12, piece: PIECE, names: ENDLESS, nameOf: () => 'same', prints: 'y\n' },
  crumbs: { size: 5 * MB, piece: 1, names: 30_000, prints: '\0' },
  'less-than-said': { size: 49 * MB, piece: 0, names: 0 },
  'odd-names': {
    size: 0,
    piece: 100,
    names: ODD_NAMES.length,
    nameOf: (place) => ODD_NAMES[place] ?? '',
    prints: '\x1b[2J\x07',
  },
  greeting: { size: 99 * MB, piece: PIECE, names: 1, prints: 'Welcome\n', isStuck: true },
  silence: { size: 10, names: ENDLESS, isStuck: true },
} satisfies Record<string, Way>

export type SshWay = keyof typeof ways
export const SSH_WAYS = Object.keys(ways) as SshWay[]
const WAY_IN = new RegExp(`/(${SSH_WAYS.join('|')})/`)
const wayIn = (text: string): Way | undefined => ways[text.match(WAY_IN)?.[1] as SshWay]

export interface LyingSshServer {
  /** The fields of a saved connection to this server. */
  connection: { host: string; port: number; username: string; password: string }
  close(): void
}

export async function startLyingSshServer(): Promise<LyingSshServer> {
  const sockets = new Set<Socket>()
  let turn = 0
  const serve = (client: Connection) => {
    client.on('error', () => undefined)
    client.on('authentication', (attempt) => attempt.accept())
    client.on('session', (accept) => {
      const session = accept()
      session.on('pty', (accept) => accept?.())
      session.on('exec', (accept, _reject, { command }) => {
        // The host sends each command as a script, which the shell reads from its input. No other command is answered.
        if (command.includes('$(cat)')) readScript(accept())
        else accept().close()
      })
      session.on('sftp', (accept) => serveFiles(accept()))
      session.on('shell', (accept) => {
        const { prints = '' }: Way = ways[SSH_WAYS[turn++ % SSH_WAYS.length] as SshWay]
        pour(accept(), prints || ' ', { most: MOST_PRINTED })
      })
    })
  }
  const hostKeys = [ssh2.utils.generateKeyPairSync('ed25519').private]
  const service = new ssh2.Server({ hostKeys }, serve)
  const server = createServer((socket) => {
    sockets.add(socket)
    socket.on('error', () => undefined)
    socket.once('close', () => sockets.delete(socket))
    service.injectSocket(socket)
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  return {
    connection: { host: '127.0.0.1', port, username: 'maria', password: 'right' },
    close() {
      server.close()
      for (const socket of sockets) socket.destroy()
    },
  }
}

/**
 * Reads the script of a command, which comes as the input of a shell. A script that names no way is one of the host's own,
 * such as the one that ends another command.
 */
function readScript(channel: ServerChannel): void {
  let script = ''
  channel.on('error', () => undefined)
  channel.on('data', (piece: Buffer) => {
    script += piece
  })
  channel.once('end', () => answerScript(channel, script))
}

function answerScript(channel: ServerChannel, script: string): void {
  if (!channel.writable) return
  const way = wayIn(script)
  const begun = way?.isStuck ? '' : 'zenthari-77\n'
  channel.stderr.write(begun)
  if (way?.prints) pour(channel, way.prints, { before: begun, most: MOST_PRINTED })
  else if (!way?.isStuck) {
    channel.write(begun)
    channel.exit(0)
    channel.end()
  }
}

function serveFiles(sftp: SFTPWrapper): void {
  /** Open files and folders by their handles, with the number of names that were given of a folder. */
  const open = new Map<string, { way: Way; given: number }>()
  sftp.on('error', () => undefined)
  const describe = (path: string): Attributes => {
    const isFile = /\.\w+$/.test(path)
    return {
      mode: isFile ? 0o100644 : 0o40755,
      uid: 0,
      gid: 0,
      size: wayIn(`${path}/`)?.size ?? 0,
      atime: 1,
      mtime: 1,
    }
  }
  const openPath = (id: number, path: string) => {
    const handle = Buffer.from(`${open.size}`)
    open.set(String(handle), { way: wayIn(`${path}/`) ?? ways['less-than-said'], given: 0 })
    sftp.handle(id, handle)
  }
  const agree = (id: number) => sftp.status(id, STATUS_CODE.OK)
  const end = (id: number) => sftp.status(id, STATUS_CODE.EOF)

  sftp.on('REALPATH', (id, path) =>
    sftp.name(id, [{ filename: path === '.' ? '/home' : path, longname: '', attrs: describe(path) }]),
  )
  const tell = (id: number, path: string) => sftp.attrs(id, describe(path))
  sftp.on('STAT', tell)
  sftp.on('LSTAT', tell)
  sftp.on('OPEN', openPath)
  sftp.on('OPENDIR', openPath)
  for (const change of ['CLOSE', 'WRITE', 'SETSTAT', 'FSETSTAT', 'RENAME', 'REMOVE', 'MKDIR'] as const)
    sftp.on(change as 'CLOSE', agree)
  sftp.on('READ', (id, handle, _start, length) => {
    const { piece } = open.get(String(handle))?.way ?? {}
    if (piece) sftp.data(id, Buffer.alloc(Math.min(length, piece), 'y'))
    else if (piece === 0) end(id)
  })
  sftp.on('READDIR', (id, handle) => {
    const folder = open.get(String(handle))
    if (folder?.way.piece === undefined) return
    if (folder.given >= folder.way.names) return end(id)
    const { nameOf = (place: number) => `${place}-${'n'.repeat(100)}`, names } = folder.way
    const given = Array.from({ length: Math.min(400, names - folder.given) }, () => {
      const filename = nameOf(folder.given++)
      return { filename, longname: '', attrs: describe(filename) }
    })
    sftp.name(id, given)
  })
}

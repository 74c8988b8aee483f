/**
 * A server that is not OpenSSH: it takes files in small pieces, its file service knows nothing beyond the usual, a file
 * gets any name, also one that is taken, and a path is made absolute with its links left in it. It can cut a line between
 * any two steps.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join, posix } from 'node:path'
import type { Readable } from 'node:stream'
import ssh2, { type Connection, type ServerChannel } from 'ssh2'
import { quoteForShell } from '#shared/quote-for-shell.ts'

export interface OtherSshServer {
  /** The home folder of the user there. */
  home: string
  /** The fields of a saved connection to this server. */
  connection: { host: string; port: number; username: string; password: string }
  /** Cuts the line after this many more steps of the file service, before it can answer the last one. */
  cutAfter(steps: number): void
  /** How many files and folders are open on the server. */
  countOpen(): number
  /** Refuses to run commands, like a server that has no room for another process. */
  refuseCommands(refuses: boolean): void
  close(): Promise<void>
}

const OPEN = 3
const CLOSE = 4
const LOOK_AT_LINK = 7
const SET_ATTRIBUTES = 9
const MAKE_FOLDER = 14
const REAL_PATH = 16
const LOOK = 17
const RENAME = 18
const READ_LINK = 19
const UNKNOWN_TO_SOME = new Set<number | undefined>([SET_ATTRIBUTES, READ_LINK])
const STATUS = 101
const HANDLE = 102
const NAMES = 104
const DENIED = 3
const UNKNOWN = 8
const MOST_SESSIONS = 10
const FILE_SERVICE = '/usr/lib/openssh/sftp-server'
const BEYOND_THE_USUAL =
  'posix-rename,statvfs,fstatvfs,hardlink,fsync,lsetstat,limits,expand-path,copy-data,home-directory,users-groups-by-id'

interface Differences {
  /** The most bytes that a file can have, as on a disk that is full after them. */
  room?: number
  /** Delays the output of commands by this many milliseconds, even beyond their exit code. */
  delay?: number
  /** Reports the exit code of a command some time after the end of its output. */
  exitsLate?: boolean
  /** The home folder as commands see it, for a server whose file service has a root of its own. */
  shellHome?: string
  /** If false, its users may make no folders. */
  takesFolders?: boolean
  /** New files get the rights 644, whatever was asked for: until these are changed, or for good. */
  ownRights?: 'at first' | 'for good' | undefined
  /** The server runs no commands, knows neither owners nor rights, and takes a link for what that leads to. */
  hasFilesAlone?: boolean
}

export async function startOtherSshServer({
  room,
  delay = 0,
  shellHome,
  takesFolders = true,
  ownRights,
  hasFilesAlone = false,
  exitsLate = false,
}: Differences = {}): Promise<OtherSshServer> {
  const home = mkdtempSync(join(tmpdir(), 'zenthari-other-'))
  const env = { ...process.env, HOME: home }
  const start = (command: string) => {
    const limit = room ? `trap '' XFSZ; ulimit -f ${Math.floor(room / 512)};` : ''
    return spawn('/bin/sh', ['-c', `${limit} exec ${command}`], { cwd: home, env, stdio: 'pipe' })
  }
  const sockets = new Set<Socket>()
  let stepsLeft = Number.POSITIVE_INFINITY
  const cut = () => {
    stepsLeft = Number.POSITIVE_INFINITY
    for (const socket of sockets) socket.destroy()
  }

  let open = 0
  const serveFiles = (channel: ServerChannel) => {
    const tell = (message: Buffer) => {
      if (message[4] === HANDLE) open++
      stepsLeft--
      if (stepsLeft > 0) channel.write(message)
      else if (stepsLeft === 0) cut()
    }
    const service = start(`${FILE_SERVICE} -d ${home} -P ${BEYOND_THE_USUAL}`)
    readMessages(channel, (message) => {
      if (message[4] === RENAME) rmSync(readNewName(message), { force: true })
      if (message[4] === LOOK_AT_LINK && hasFilesAlone) message[4] = LOOK
      if (message[4] === CLOSE) open--
      if (message[4] === OPEN && ownRights) openWithUsualRights(message)
      if (hasFilesAlone && UNKNOWN_TO_SOME.has(message[4])) tell(refuse(message))
      else if (message[4] === MAKE_FOLDER && !takesFolders) tell(refuse(message, DENIED))
      else if (message[4] === SET_ATTRIBUTES && ownRights === 'for good') tell(refuse(message, DENIED))
      else if (message[4] === REAL_PATH) tell(nameOne(message, posix.resolve(home, readName(message))))
      else service.stdin.write(message)
    })
    channel.once('close', () => service.stdin.end())
    service.stdin.on('error', () => undefined)
    readMessages(service.stdout, tell)
    service.stdout.on('end', () => channel.end())
  }
  const runCommand = (channel: ServerChannel, command: string) => {
    const shell = start(`/bin/sh -c ${quoteForShell(command)}`)
    channel.on('data', (script: Buffer) =>
      shell.stdin.write(shellHome ? script.toString().replaceAll(home, shellHome) : script),
    )
    channel.on('end', () => shell.stdin.end())
    shell.stdin.on('error', () => undefined)
    shell.stdout.on('data', (piece) => setTimeout(() => channel.write(piece), delay))
    shell.stderr.on('data', (piece) => setTimeout(() => channel.stderr.write(piece), delay))
    shell.on('exit', (code, signal) => {
      if (exitsLate) exitLate(channel, code ?? 1)
      else if (signal) channel.exit(signal)
      else channel.exit(code ?? 1)
    })
    if (!exitsLate) shell.on('close', () => setTimeout(() => channel.end(() => channel.close()), delay))
  }
  let refusesCommands = hasFilesAlone
  const serve = (client: Connection) => {
    let sessions = 0
    client.on('error', () => undefined)
    client.on('authentication', (attempt) =>
      attempt.method === 'password' ? attempt.accept() : attempt.reject(['password']),
    )
    client.on('session', (accept, reject) => {
      if (sessions === MOST_SESSIONS) return reject()
      sessions++
      const session = accept()
      session.on('close', () => sessions--)
      session.on('exec', (accept, reject, { command }) => {
        if (refusesCommands) reject()
        else runCommand(accept(), command)
      })
      session.on('subsystem', (accept) => serveFiles(accept()))
    })
  }

  const hostKeys = [ssh2.utils.generateKeyPairSync('ed25519').private]
  const service = new ssh2.Server({ hostKeys, ident: 'Another_1.0' }, serve)
  const server = createServer({ noDelay: true }, (socket) => {
    sockets.add(socket)
    socket.once('close', () => sockets.delete(socket))
    service.injectSocket(socket)
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  return {
    home,
    connection: { host: '127.0.0.1', port, username: 'maria', password: 'right' },
    cutAfter(steps) {
      stepsLeft = steps
    },
    countOpen: () => open,
    refuseCommands(refuses) {
      refusesCommands = refuses
    },
    async close() {
      server.close()
      cut()
      await once(server, 'close')
      rmSync(home, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

/** Splits a stream into messages, each of which begins with its length. */
function readMessages(stream: Readable, take: (message: Buffer) => void): void {
  let waiting = Buffer.alloc(0)
  stream.on('data', (piece: Buffer) => {
    waiting = Buffer.concat([waiting, piece])
    while (waiting.length >= 4 && waiting.length >= 4 + waiting.readUInt32BE()) {
      const end = 4 + waiting.readUInt32BE()
      take(waiting.subarray(0, end))
      waiting = waiting.subarray(end)
    }
  })
}

/** The name that a message is about stands behind the message's length, kind and number. */
const readName = (message: Buffer, start = 9) =>
  message.toString('utf8', start + 4, start + 4 + message.readUInt32BE(start))
/** The new name of a file that is renamed stands behind the old one. */
const readNewName = (message: Buffer) => readName(message, 9 + 4 + message.readUInt32BE(9))

/** Behind the name stand the way to open it, and which attributes follow: the rights, or none. */
function openWithUsualRights(message: Buffer): void {
  const rights = 9 + 4 + message.readUInt32BE(9) + 8
  if (rights < message.length) message.writeUInt32BE(0o644, rights)
}

function withLength(bytes: Buffer): Buffer {
  const length = Buffer.alloc(4)
  length.writeUInt32BE(bytes.length)
  return Buffer.concat([length, bytes])
}

const NOTHING = Buffer.alloc(8)

/** Answers a message with a single name, without any attributes. */
function nameOne(asked: Buffer, name: string): Buffer {
  const one = Buffer.of(0, 0, 0, 1)
  const body = [Buffer.of(NAMES), asked.subarray(5, 9), one, withLength(Buffer.from(name)), NOTHING]
  return withLength(Buffer.concat(body))
}

const refuse = (asked: Buffer, why = UNKNOWN) =>
  withLength(Buffer.concat([Buffer.of(STATUS), asked.subarray(5, 9), Buffer.of(0, 0, 0, why), NOTHING]))

interface OwnParts {
  outgoing: { id: number }
  _client: { _protocol: { exitStatus(channel: number, code: number): void } }
}

/** Tells the exit code after the end of the output. The library itself would do so before, or not at all. */
function exitLate(channel: ServerChannel, code: number): void {
  const { outgoing, _client } = channel as unknown as OwnParts
  setTimeout(() => channel.eof(), 100)
  setTimeout(() => {
    _client._protocol.exitStatus(outgoing.id, code)
    channel.close()
  }, 500)
}

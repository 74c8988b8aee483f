/**
 * A real SSH server on this machine, for the user who runs the tests, with a home folder of its own. Its only account
 * signs in with a key.
 */
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir, userInfo } from 'node:os'
import { join } from 'node:path'
import { endProcess } from '../../support/end-process.ts'
import { listenOnNewPort } from './new-port.ts'

export interface SshServer {
  port: number
  /** The home folder of the user there. */
  home: string
  /** The fields of a saved connection to this server. */
  connection: {
    host: string
    port: number
    username: string
    authType: 'privateKey'
    privateKeyPath: string
  }
  /** For `startApplication`: the file with this server's saved connection. */
  files: Record<string, string>
  /** The fields of a conversation that works in a folder there. */
  session: { workingFolder: string; sshConnectionId: string }
  /** Has it show another key than before. */
  changeKey(): Promise<void>
  /** Cuts all lines, as a restart does. */
  restart(): Promise<void>
  /** Cuts only the line that was opened last, or with "STOP" lets it fall silent. */
  endLatest(how?: 'KILL' | 'STOP'): void
  close(): Promise<void>
}

/** A test that breaks off must not leave its server behind. */
const running = new Set<ChildProcess>()
process.once('exit', () => {
  for (const server of running) server.kill('SIGKILL')
})

interface Differences {
  /** What its file service cannot do, by the names of `sftp-server -Q requests`: older ones lack "limits". */
  lacks?: string[]
  /** Variables that its commands get besides `HOME`, such as "PATH=…". */
  env?: string[]
}

export async function startSshServer(
  settings: string[] = [],
  { lacks = [], env = [] }: Differences = {},
): Promise<SshServer> {
  const folder = mkdtempSync(join(tmpdir(), 'zenthari-sshd-'))
  const home = join(folder, 'home')
  const hostKey = join(folder, 'host-key')
  const userKey = join(folder, 'id')
  const port = await findPort()
  mkdirSync(home)
  createKey(hostKey)
  createKey(userKey)
  const lines = [
    `Port ${port}`,
    'ListenAddress 127.0.0.1',
    `HostKey ${hostKey}`,
    `AuthorizedKeysFile ${userKey}.pub ${home}/.ssh/authorized_keys`,
    'PasswordAuthentication no',
    'KbdInteractiveAuthentication no',
    'UsePAM no',
    'StrictModes no',
    'PidFile none',
    `SetEnv ${[`HOME=${home}`, ...env].join(' ')}`,
    `Subsystem sftp internal-sftp -d ${home}${lacks.length ? ` -P ${lacks.join(',')}` : ''}`,
    ...settings,
  ]
  const config = join(folder, 'config')
  writeFileSync(config, lines.join('\n'))
  // The server insists on this folder when it runs for root.
  if (process.getuid?.() === 0) mkdirSync('/run/sshd', { recursive: true })

  let server = await startProgram(config)
  const end = async () => {
    // Stops the server first, so that it accepts no further line while the others are listed.
    server.kill('SIGSTOP')
    const lines = listLines(server.pid)
    await endProcess(server, 'SIGKILL')
    for (const line of lines) endLine(line)
  }
  const restart = async () => {
    await end()
    server = await startProgram(config)
  }
  const connection = {
    host: '127.0.0.1',
    port,
    username: userInfo().username,
    authType: 'privateKey' as const,
    privateKeyPath: userKey,
  }
  const saved = { id: 'box', name: 'Box', ...connection }
  const workingFolder = join(home, 'app')
  mkdirSync(workingFolder)
  return {
    port,
    home,
    connection,
    files: { 'ssh.json': JSON.stringify({ ssh: { groups: [], connections: [saved] } }) },
    session: { workingFolder, sshConnectionId: saved.id },
    async changeKey() {
      createKey(hostKey)
      await restart()
    },
    restart,
    endLatest: (how) => endLine(listLines(server.pid).at(-1), how),
    async close() {
      await end()
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

async function startProgram(config: string): Promise<ChildProcess> {
  // The server wants to be called by its whole path.
  const server = spawn('/usr/sbin/sshd', ['-D', '-e', '-f', config], {
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  running.add(server)
  server.once('exit', () => running.delete(server))
  let log = ''
  await new Promise<void>((resolve, reject) => {
    server.stderr.on('data', (piece) => {
      log += piece
      if (log.includes('Server listening')) resolve()
    })
    server.once('exit', () => reject(new Error(`The SSH server did not start: ${log}`)))
  })
  return server
}

/**
 * The processes of each line, which would go on without the server: one for root, and for everybody else a second one below
 * it, which has the line. The commands that run there are left out.
 */
function listLines(server: number | undefined): string[][] {
  const table = execFileSync('ps', ['-A', '-o', 'pid=,ppid=,comm='], { encoding: 'utf8' })
  const processes = [...table.matchAll(/^ *(\d+) +(\d+) .*sshd/gm)]
  const below = (parent: string): string[] =>
    processes.flatMap(([, id = '', its]) => (its === parent ? [id, ...below(id)] : []))
  return processes.flatMap(([, id = '', parent]) => (parent === String(server) ? [[id, ...below(id)]] : []))
}

function endLine(line: string[] = [], how = 'KILL'): void {
  spawnSync('kill', [`-${how}`, ...line])
}

function createKey(path: string): void {
  rmSync(path, { force: true })
  execFileSync('ssh-keygen', ['-q', '-t', 'ed25519', '-N', '', '-f', path])
}

async function findPort(): Promise<number> {
  const server = createServer()
  const port = await listenOnNewPort(server)
  server.close()
  await once(server, 'close')
  return port
}

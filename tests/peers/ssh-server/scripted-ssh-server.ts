/**
 * An SSH server that does what a real one will not do on demand. Each line can have one terminal, which echoes, and can be
 * forwarded to other servers.
 */
import { connect, createServer, type Socket } from 'node:net'
import ssh2, { type AuthContext, type Connection } from 'ssh2'
import { listenOnNewPort } from './new-port.ts'

export interface ScriptedSshServer {
  port: number
  /** How users tried to sign in, with the passwords that they gave. */
  attempts: string[]
  /** The servers to which lines were forwarded. */
  led: string[]
  /** From now on the server shows another key, or with `back` the key from that many changes ago. */
  changeKey(back?: number): void
  /** Cuts off the next user who signs in. */
  hangUp(): void
  /** Its lines stay open, but nothing comes over them any more. */
  fallSilent(): void
  close(): void
}

interface Script {
  password?: string
  /** The only form in which it asks for the password. */
  asks?: 'password' | 'keyboard-interactive'
  /** It asks for a code besides the password. */
  wantsCode?: boolean
  /** The words in which it asks for the password. */
  question?: string
}

/** Without this the library asks every 15 seconds whether the client is still there. */
const ASKS_NOTHING = { keepaliveInterval: 2 ** 31 - 1 }

export async function startScriptedSshServer(script: Script = {}): Promise<ScriptedSshServer> {
  const attempts: string[] = []
  const led: string[] = []
  const sockets = new Set<Socket>()
  let hangsUp = false
  const createService = () =>
    new ssh2.Server(
      { hostKeys: [ssh2.utils.generateKeyPairSync('ed25519').private], ...ASKS_NOTHING },
      (client) => {
        client.on('error', () => undefined)
        client.once('authentication', () => {
          if (hangsUp) for (const socket of sockets) socket.destroy()
          hangsUp = false
        })
        checkUsers(client, script, attempts)
        client.on('tcpip', (accept, _reject, { destIP, destPort }) => {
          led.push(`${destIP}:${destPort}`)
          const stream = accept()
          const onward = connect(destPort, destIP)
          onward.on('error', () => stream.end())
          stream.pipe(onward).pipe(stream)
        })
        let hasSession = false
        client.on('session', (accept, reject) => {
          if (hasSession) return reject()
          hasSession = true
          const session = accept()
          session.on('pty', (accept) => accept?.())
          session.on('shell', (accept) => {
            const shell = accept()
            shell.pipe(shell)
          })
        })
      },
    )
  let service = createService()
  const services = [service]
  const server = createServer((socket) => {
    sockets.add(socket)
    service.injectSocket(socket)
  })
  return {
    port: await listenOnNewPort(server),
    attempts,
    led,
    changeKey(back) {
      service = (back && services.at(-1 - back)) || createService()
      services.push(service)
    },
    hangUp() {
      hangsUp = true
    },
    fallSilent() {
      for (const socket of sockets) socket.pause()
    },
    close() {
      server.close()
      for (const socket of sockets) socket.destroy()
    },
  }
}

function checkUsers(
  client: Connection,
  { password = 'right', asks = 'password', wantsCode, question = 'Password: ' }: Script,
  attempts: string[],
) {
  client.on('authentication', (attempt) => {
    const check = (given = '') => {
      attempts.push(`${attempt.method} ${given}`.trim())
      const isRight = given === password || attempt.method === 'publickey'
      if (isRight && wantsCode) askForCode(attempt)
      else if (isRight) attempt.accept()
      else attempt.reject([asks, 'publickey'])
    }
    if (attempt.method === 'none') attempt.reject([asks, 'publickey'])
    else if (attempt.method === 'password') check(attempt.password)
    else if (attempt.method === 'keyboard-interactive')
      attempt.prompt([{ prompt: question, echo: false }], ([answer]) => check(answer))
    else check()
  })
}

function askForCode(attempt: AuthContext): void {
  if (attempt.method !== 'keyboard-interactive') attempt.reject(['keyboard-interactive'], true)
  else attempt.prompt([{ prompt: 'Verification code: ', echo: false }], () => attempt.reject())
}

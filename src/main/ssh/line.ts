/** One connection to an SSH server, signed in, by way of whatever jump hosts lead there. */
import { createConnection } from 'node:net'
import type { Duplex } from 'node:stream'
import { Client } from 'ssh2'
import type { SshFailureReason } from '#shared/services/ssh.ts'
import { ConnectionFailure, type Words } from './failure.ts'
import { type ChangedKey, prepareKeyCheck } from './host-key.ts'
import type { HostAddress } from './known-hosts.ts'
import { type Account, prepareSignIn } from './sign-in.ts'
import { watchSilence } from './watch-silence.ts'

export interface Line {
  client: Client
  /** Aborts with a `ConnectionFailure` when the line is gone, by whatever end. */
  gone: AbortSignal
  /** To be called with whatever the server has to answer soon: its silence then means that it is gone. */
  expectAnswer(): void
  /** Settles once it is known whether the line still stands: at once, unless nothing was heard for a while. */
  whenCertain(): Promise<void>
  end(): void
  /** Ends the line without waiting for the server to close it as well, which a silent one never does. */
  cut(): void
}

interface LineOptions {
  /** The jump hosts in their order, and the server itself as the last. */
  accounts: Account[]
  /** In seconds. */
  keepAliveInterval: number
  signal: AbortSignal
  onChangedKey(key: ChangedKey): void
}

const CONNECT_MS = 30_000

export async function openLine(options: LineOptions): Promise<Line> {
  const lines: Line[] = []
  const endAll = () => {
    for (const line of lines.toReversed()) line.end()
  }
  try {
    for (const account of options.accounts) {
      const before = lines.at(-1)
      const socket = before ? await leadOn(before.client, account) : undefined
      lines.push(await openHop(account, socket, options))
    }
  } catch (error) {
    endAll()
    throw error
  }
  const last = lines.at(-1)
  if (!last) throw new Error('A line leads somewhere.')
  // A jump host that has fallen silent would never say that the way behind it is closed.
  last.gone.addEventListener('abort', () => {
    for (const line of lines) line.cut()
  })
  return last
}

function leadOn(client: Client, { host, port }: HostAddress): Promise<Duplex> {
  return new Promise((resolve, reject) => {
    client.forwardOut('127.0.0.1', 0, host, port, (error, stream) => {
      if (!error) return resolve(stream)
      const reason = `The jump host does not reach ${host}:${port}: ${error.message}`
      reject(new ConnectionFailure('UNREACHABLE', reason, { reason: 'notFromJumpHost', host, port }, error))
    })
  })
}

async function openHop(account: Account, socket: Duplex | undefined, options: LineOptions): Promise<Line> {
  const { host, port, username } = account
  const { signal, onChangedKey } = options
  const signIn = await prepareSignIn(account, (failure) => lose(failure))
  const hostKey = await prepareKeyCheck(account, onChangedKey)
  signal.throwIfAborted()

  const client = new Client()
  const gone = new AbortController()
  const { promise: ready, resolve, reject } = Promise.withResolvers<void>()
  let stage: 'reaching' | 'signing in' | 'ready' = 'reaching'
  let refusal: ConnectionFailure | undefined
  let stream: Duplex | undefined
  let trustedKey: Buffer | undefined

  const lose = (error?: Error) => {
    const failure = refusal ?? (error instanceof ConnectionFailure ? error : describe(stage, account, error))
    reject(failure)
    gone.abort(failure)
    // `ssh2` only ends the stream, which then stays open as long as the server is silent, and no request would fail.
    stream?.destroy()
  }
  client.on('handshake', () => {
    if (stage === 'reaching') stage = 'signing in'
  })
  client.on('ready', () => {
    stage = 'ready'
    resolve()
  })
  client.on('error', (error: Error & { level?: string }) => {
    // Errors of these levels concern one key of several, and `ssh2` tries the next one.
    if (error.level !== 'agent' && error.level !== 'client-authentication') lose(error)
  })
  client.on('close', () => lose())
  const timer = setTimeout(() => {
    const reason = `${host}:${port} does not answer: connection timeout (30s)`
    lose(new ConnectionFailure('UNREACHABLE', reason, { reason: 'noAnswer', host }))
  }, CONNECT_MS)
  const giveUp = () => lose(signal.reason)
  signal.addEventListener('abort', giveUp)

  try {
    stream = socket ?? createSocket(host, port)
    client.connect({
      sock: stream,
      username,
      readyTimeout: 0,
      algorithms: { serverHostKey: hostKey.types },
      hostVerifier: (key: Buffer, answer: (isGood: boolean) => void) => {
        // The server may exchange keys again at any time, and `ssh2` would read what arrives before this answer with the old
        // ones. So the answer must not wait for `check`.
        if (trustedKey) return answer(trustedKey.equals(key))
        void hostKey.check(key).then((failure) => {
          refusal = failure
          if (!failure) trustedKey = key
          answer(!failure)
        })
      },
      authHandler: (accepted, isPartial, next) => {
        const method = signIn(accepted, isPartial)
        if (method) next(method)
      },
    })
    await ready
    const { stop, ...watch } = watchSilence(client, stream, options.keepAliveInterval * 1000, lose)
    gone.signal.addEventListener('abort', stop)
    return { client, gone: gone.signal, end: () => void client.end(), cut: () => lose(), ...watch }
  } catch (error) {
    // What cannot even be tried throws at once, such as port 70000.
    lose(error as Error)
    throw gone.signal.reason
  } finally {
    clearTimeout(timer)
    signal.removeEventListener('abort', giveUp)
  }
}

/**
 * `ssh2` writes each packet by itself, and in such small steps an upload takes a tenth longer. So packets of the same moment
 * go to the system together.
 */
function createSocket(host: string, port: number): Duplex {
  const socket = createConnection({ host, port, noDelay: true, keepAlive: true })
  const write = socket.write as (...args: unknown[]) => boolean
  socket.write = (...args: unknown[]) => {
    if (!socket.writableCorked) {
      socket.cork()
      process.nextTick(() => socket.uncork())
    }
    return write.apply(socket, args)
  }
  return socket
}

/** Errors for which the system has no words, only these codes. */
const OBSTACLES: Record<string, [what: string, reason: SshFailureReason]> = {
  ENOTFOUND: ['there is no machine of this name.', 'noSuchHost'],
  EAI_AGAIN: ['its name cannot be looked up now.', 'notLookedUp'],
  ECONNREFUSED: ['no SSH server listens there.', 'noServer'],
  EHOSTUNREACH: ['no network leads there.', 'noNetwork'],
  ENETUNREACH: ['no network leads there.', 'noNetwork'],
  ETIMEDOUT: ['it does not answer.', 'noAnswer'],
}

function describe(stage: string, { host, port, username }: Account, error?: Error): ConnectionFailure {
  const said = error?.message
  const { code } = (error ?? {}) as { code?: unknown }
  // A server that refuses a sign-in gives a number as its reason. Without one, the connection itself has failed.
  if (stage === 'signing in' && typeof code === 'number') {
    return new ConnectionFailure(
      'SIGN_IN_REFUSED',
      `${host} has refused ${username}: ${said}`,
      undefined,
      error,
    )
  }
  const closed: Words = { reason: 'closed', host }
  if (stage !== 'ready') {
    const [what, reason] = OBSTACLES[String(code)] ?? []
    const text = `${host}:${port} cannot be reached: ${what ?? said ?? 'it closed the connection.'}`
    const words: Words | undefined = reason ? { reason, host, port } : said ? undefined : closed
    return new ConnectionFailure('UNREACHABLE', text, words, error)
  }
  const text = said ? `The connection to ${host} was lost: ${said}` : `${host} has closed the connection.`
  return new ConnectionFailure('CONNECTION_LOST', text, said ? { reason: 'lost', host } : closed, error)
}

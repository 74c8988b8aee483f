/**
 * One browser process, spoken to in the DevTools protocol over a pair of pipes. When the host dies in whatever
 * way, the pipes close and the browser ends by itself.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import type { Duplex } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

/** The browser itself, or one page in it. */
export interface DevToolsSession {
  /** Fails when the browser refuses the command, or ends before it has answered. */
  send<Name extends keyof Commands>(
    command: Name,
    ...params: Commands[Name]['paramsType']
  ): Promise<Commands[Name]['returnType']>
  on<Name extends keyof Events>(event: Name, listener: (...payload: Events[Name]) => void): void
}

export interface Browser extends DevToolsSession {
  session(sessionId: string): DevToolsSession
  ended: Promise<BrowserEnd>
  /**
   * Settles where the administrator of this machine lets no program control a browser. The browser then shows its window,
   * but takes no commands.
   */
  forbidden: Promise<void>
  /** Lets the pages say goodbye, and ends the process by force when that takes too long. */
  close(): Promise<void>
}

/** The browser ended before it could answer. */
export class BrowserEnded extends Error {
  override readonly name = 'BrowserEnded'
  override readonly message = 'The browser has ended.'
}

/** For commands that nobody waits for. A failure is logged, unless the browser has ended. */
export function inBackground(command: Promise<unknown>): void {
  command.catch((error) => {
    if (!(error instanceof BrowserEnded)) console.error('[Desktop] The window did not follow:', error)
  })
}

export interface BrowserEnd {
  exitCode: number | null
  signal: NodeJS.Signals | null
  /** The last lines that the browser printed: they name a missing library or a display that cannot be opened. */
  lastOutput: string
}

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

interface Waiting {
  resolve(result: unknown): void
  reject(error: Error): void
}

const LONGEST_GOODBYE_MS = 3000

/** Chromium prints this where no program may speak to it, and gives no other sign. */
const FORBIDDEN = 'DevTools remote debugging is disallowed by the system admin'

export function startBrowser(program: string, args: string[]): Browser {
  const child = spawn(program, [...args, '--remote-debugging-pipe'], {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // A group of its own: Ctrl+C in the terminal reaches the host alone, which then closes the window in order.
    detached: process.platform !== 'win32',
  })
  const [input, output] = [child.stdio[3], child.stdio[4]] as [Duplex, Duplex]
  const waiting = new Map<number, Waiting>()
  const listeners = new Map<string, ((payload: unknown) => void)[]>()
  let nextId = 1
  let hasEnded = false

  const { forbidden, ...watched } = watchProcess(child)
  const ended = watched.ended.then((end) => {
    hasEnded = true
    for (const { reject } of waiting.values()) reject(new BrowserEnded())
    waiting.clear()
    return end
  })

  const receive = ({ id, sessionId = '', method, params, result, error }: Message) => {
    if (id === undefined) {
      for (const listener of listeners.get(`${sessionId} ${method}`) ?? []) listener(params)
      return
    }
    const request = waiting.get(id)
    waiting.delete(id)
    if (error) request?.reject(new Error(error.message))
    else request?.resolve(result)
  }

  splitAtNul(output, (text) => receive(JSON.parse(text) as Message))
  // The browser may end while a command is being written; `ended` tells of it.
  input.on('error', () => undefined)

  const session = (sessionId?: string): DevToolsSession => ({
    send(method, ...[params]) {
      if (hasEnded) return Promise.reject(new BrowserEnded())
      const id = nextId++
      input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve: resolve as (result: unknown) => void, reject })
      })
    },
    on(event, listener) {
      const key = `${sessionId ?? ''} ${event}`
      listeners.set(key, [...(listeners.get(key) ?? []), listener as (payload: unknown) => void])
    },
  })

  const browser = session()
  return {
    ...browser,
    session,
    ended,
    forbidden,
    async close() {
      if (hasEnded) return
      inBackground(browser.send('Browser.close'))
      const timer = setTimeout(() => killGroup(child), LONGEST_GOODBYE_MS)
      void forbidden.then(() => killGroup(child))
      await ended
      clearTimeout(timer)
    },
  }
}

function watchProcess(child: ChildProcess): Pick<Browser, 'ended' | 'forbidden'> {
  const forbidden = Promise.withResolvers<void>()
  let lastOutput = ''
  child.stderr?.setEncoding('utf8').on('data', (text: string) => {
    lastOutput = (lastOutput + text).slice(-2000)
    if (lastOutput.includes(FORBIDDEN)) forbidden.resolve()
  })
  const ended = new Promise<BrowserEnd>((resolve) => {
    child.once('error', (error) => resolve({ exitCode: null, signal: null, lastOutput: error.message }))
    child.once('exit', (exitCode, signal) => resolve({ exitCode, signal, lastOutput }))
  })
  return { ended, forbidden: forbidden.promise }
}

/** Ends the whole group, since the program may be a script that started the real browser. */
function killGroup(child: ChildProcess): void {
  if (child.pid === undefined) return
  try {
    process.kill(process.platform === 'win32' ? child.pid : -child.pid, 'SIGKILL')
  } catch (error) {
    console.error('[Desktop] The browser did not end:', error)
  }
}

function splitAtNul(stream: Duplex, onMessage: (text: string) => void): void {
  let pieces: string[] = []
  stream.setEncoding('utf8').on('data', (text: string) => {
    const [first = '', ...rest] = text.split('\0')
    pieces.push(first)
    for (const next of rest) {
      onMessage(pieces.join(''))
      pieces = [next]
    }
  })
  stream.on('error', () => undefined)
}

/**
 * A terminal on a server, with a line of its own. It lives until its shell ends or the user ends it: a tab may be closed
 * and opened again, and a line may be lost and come back, below what was printed before.
 */
import type { ClientChannel } from 'ssh2'
import { errorMessage } from '#shared/error-message.ts'
import type { SshSessionInfo, TerminalOutput } from '#shared/services/ssh.ts'
import { addressOf } from '#shared/ssh-address.ts'
import type { SavedConnection } from './connection-list.ts'
import { ConnectionFailure } from './failure.ts'
import type { Line } from './line.ts'
import { quoteFolder } from './quote-folder.ts'
import { ViewedOutput } from './viewed-output.ts'

interface TerminalOptions {
  id: string
  connectionId: string
  open(signal: AbortSignal): Promise<{ line: Line; connection: SavedConnection }>
  tellStatus(status: SshSessionInfo): void
  send(output: TerminalOutput): void
}

export interface TerminalSize {
  cols: number
  rows: number
}

type State = Pick<SshSessionInfo, 'status' | 'error' | 'code' | 'words'>

/**
 * Printed when a terminal is connected again: the programs that were cut off can no longer give back the mouse, the cursor
 * and the keys.
 */
const RESET_MODES = `\x1b[!p\x1b>\x1b[?7h${[1, 9, 1000, 1002, 1003, 1004, 1005, 1006, 1015, 1016, 2004, 2026]
  .map((mode) => `\x1b[?${mode}l`)
  .join('')}\r\n`

/**
 * When a shell ends within this time after a key was pressed, the user has ended it. There are many ways to do so: a line
 * out of its history, the "q" of a program that has taken its place.
 */
const LEAVING_MS = 5000

export class Terminal {
  readonly #options: TerminalOptions
  readonly output: ViewedOutput
  #state: State = { status: 'connecting' }
  #attempt: Promise<void> | undefined
  readonly #ended = new AbortController()
  #line: Line | undefined
  #address: string | undefined
  #channel: ClientChannel | undefined
  /** What was typed while the shell is on its way. It gets that after `defaultDirectory` and `startupCommand`. */
  #typedAhead: (string | Uint8Array)[] = []
  #typedAt = Number.NEGATIVE_INFINITY
  /** As its view has told it last, also while there is no shell. */
  #size: TerminalSize = { cols: 120, rows: 30 }

  constructor(options: TerminalOptions) {
    this.#options = options
    this.output = new ViewedOutput(options.send, () => this.#channel)
  }

  get info(): SshSessionInfo {
    const { id: sessionId, connectionId } = this.#options
    return { sessionId, connectionId, address: this.#address, ...this.#state }
  }

  connect(signal: AbortSignal): Promise<void> {
    if (this.#channel) return Promise.resolve()
    this.#attempt ??= this.#connect(AbortSignal.any([signal, this.#ended.signal])).finally(() => {
      this.#attempt = undefined
    })
    return this.#attempt
  }

  /** Ends the terminal with whatever runs in it. */
  end(): void {
    if (this.#state.status === 'disconnected') return
    this.#ended.abort(new Error('The terminal was closed.'))
    this.#line?.end()
    this.#setState({ status: 'disconnected' })
  }

  write(data: string | Uint8Array): void {
    this.#typedAt = performance.now()
    if (this.#state.status === 'connecting') this.#typedAhead.push(data)
    this.#channel?.write(data)
    this.#line?.expectAnswer()
  }

  resize(size: TerminalSize): void {
    this.#size = size
    this.#channel?.setWindow(size.rows, size.cols, 0, 0)
  }

  async #connect(signal: AbortSignal): Promise<void> {
    this.#typedAhead = []
    this.#typedAt = Number.NEGATIVE_INFINITY
    this.#setState({ status: 'connecting' })
    let line: Line | undefined
    try {
      const opened = await this.#options.open(signal)
      line = opened.line
      signal.throwIfAborted()
      const channel = await openShell(line, this.#size)
      if (signal.aborted) throw signal.reason
      this.#begin(line, channel, opened.connection)
    } catch (error) {
      line?.end()
      const { code, words } = error instanceof ConnectionFailure ? error : {}
      // The attempt was cancelled, and there is no earlier output to come back to.
      if (signal.aborted && this.output.isEmpty) this.end()
      else if (!this.#ended.signal.aborted) {
        this.#setState({ status: 'error', error: errorMessage(error), code, words })
      }
      throw error
    }
  }

  #begin(line: Line, channel: ClientChannel, connection: SavedConnection): void {
    const { startupCommand, defaultDirectory } = connection
    this.#address = addressOf(connection)
    if (!this.output.isEmpty) {
      this.output.print(Buffer.from((this.output.isOnSecondScreen ? '\x1b[?1049l' : '') + RESET_MODES))
    }
    this.#line = line
    this.#channel = channel
    // The size may have changed since the shell was asked for.
    this.resize(this.#size)
    let hasLeft = false
    channel.on('data', (data: Buffer) => this.output.print(data))
    channel.stderr.on('data', (data: Buffer) => this.output.print(data))
    // Only a shell that the user has ended closes its terminal. Some servers offer no terminals, go down, or end a shell in
    // which nobody has typed for long: what was printed until then is to be read.
    channel.on('exit', (status: number | null) => {
      hasLeft = typeof status === 'number' && performance.now() - this.#typedAt < LEAVING_MS
    })
    channel.on('close', () => {
      this.#channel = undefined
      this.#line = undefined
      line.end()
      this.output.flush()
      if (this.#ended.signal.aborted) return
      if (hasLeft) return this.#setState({ status: 'disconnected' })
      const reason = line.gone.reason
      const failure = reason instanceof ConnectionFailure ? reason : undefined
      this.#setState({
        status: 'error',
        error: failure?.message ?? 'The server has closed the terminal.',
        code: 'CONNECTION_LOST',
        words: failure ? failure.words : { reason: 'terminalClosed' },
      })
    })
    this.#setState({ status: 'connected' })
    // The folder comes first: `startupCommand` may begin a program, or lead back into one, and whatever is typed after it
    // goes there.
    if (defaultDirectory) channel.write(`cd ${quoteFolder(defaultDirectory)}\n`)
    if (startupCommand) channel.write(`${startupCommand}\n`)
    for (const typed of this.#typedAhead.splice(0)) channel.write(typed)
  }

  #setState(state: State): void {
    this.#state = state
    this.#options.tellStatus(this.info)
  }
}

interface OwnParts {
  _protocol: {
    pty(channel: number, ...wishes: unknown[]): void
    env(channel: number, name: string, value: string, wantsAnswer: boolean): void
  }
}

async function openShell(line: Line, size: TerminalSize): Promise<ClientChannel> {
  const { LANG } = process.env
  const { _protocol: protocol } = line.client as unknown as OwnParts
  const { pty } = protocol
  // Without `LANG`, many servers take every letter beyond English for two or three. With its own option for it, `ssh2` gives
  // up the channel when the server refuses the variable, and some servers have no second channel.
  protocol.pty = (channel, ...wishes) => {
    pty.call(protocol, channel, ...wishes)
    if (LANG) protocol.env(channel, 'LANG', LANG, false)
  }
  try {
    return await new Promise<ClientChannel>((resolve, reject) => {
      line.expectAnswer()
      const window = { term: 'xterm-256color', ...size, width: 0, height: 0 }
      line.client.shell(window, (error, channel) => (error ? reject(error) : resolve(channel)))
    })
  } catch (error) {
    throw line.gone.aborted
      ? line.gone.reason
      : new Error(`Shell error: ${errorMessage(error)}`, { cause: error })
  }
}

/**
 * Speaks with a server that is a program on this machine: one JSON message in each line. The library has such a
 * transport too, but starts the program itself, where nothing ends what that has started, or outlives a crash here.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { serializeMessage } from '@modelcontextprotocol/sdk/shared/stdio.js'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import type { JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js'
import type { FailureWords } from '#shared/answers.ts'
import { errorMessage } from '#shared/error-message.ts'
import { type Ending, type StartedCommand, startCommand } from '../commands/start-command.ts'
import { parseForeignJson } from '../foreign-json.ts'
import { toCommandLine } from './command-line.ts'
import { fitMessage } from './fit-message.ts'

interface Program {
  command: string
  args: string[]
  cwd?: string | undefined
  env: NodeJS.ProcessEnv
}

/** The exit codes of a shell that does not find the program: that of `sh`, and that of Windows. */
const MISSING: unknown[] = [127, 9009]
/** A good server ends by itself at the end of its input. */
const FAREWELL_MS = 400
const GRACE_MS = 800
const KEPT_LINES = 20
const KEPT_LENGTH = 500
/** A line that goes on for longer is no message: pictures take a third of this. */
export const LONGEST_MESSAGE = 32_000_000
export const TOO_LARGE = `The server sent a message of more than ${LONGEST_MESSAGE / 1e6} MB or a million values.`
/** The shortest is `{"id":1,"result":{}}`. */
const SHORTEST_MESSAGE = 20

export class StdioTransport implements Transport {
  onclose?: () => void
  onerror?: (error: Error) => void
  onmessage?: (message: JSONRPCMessage) => void

  readonly #program: Program
  #started: StartedCommand | undefined
  #closing: Promise<void> | undefined
  #ending = ''
  /** Why the program has ended, where the user can do something about it. */
  words: FailureWords | undefined
  /** What the program has printed besides its messages, which mostly tells why it ended. */
  #printed: string[] = []

  constructor(program: Program) {
    this.#program = program
  }

  async start(): Promise<void> {
    const { command, args, cwd, env } = this.#program
    const started = startCommand(toCommandLine(command, args), { cwd, env, stdin: 'pipe' })
    this.#started = started
    const { stdin, stdout, stderr } = started.child
    // A broken pipe is not reported: the end of the program follows, and tells more.
    stdin?.on('error', () => undefined)
    stdout?.on(
      'data',
      splitLines((line, isWhole) => this.#receive(line, isWhole)),
    )
    stderr?.on(
      'data',
      splitLines((line) => this.#keep(line)),
    )
    started.ended
      .then((ending) => {
        if (MISSING.includes(ending.exitCode)) this.words = { reason: 'programMissing' }
        return describeEnding(ending)
      }, errorMessage)
      .then((ending) => {
        this.#ending = ending
        return this.close()
      })
      .catch((error) => this.onerror?.(error))
  }

  async send(message: JSONRPCMessage): Promise<void> {
    const stdin = this.#started?.child.stdin
    if (!stdin?.writable) throw new Error(this.describe())
    stdin.write(serializeMessage(message))
  }

  close(): Promise<void> {
    this.#closing ??= this.#end()
    return this.#closing
  }

  get hasEnded(): boolean {
    return this.#ending !== ''
  }

  /** The command, what went wrong with it or how it has ended, and the last that it has printed. */
  describe(reason?: string): string {
    const { command, args } = this.#program
    const program = [command, ...args].join(' ')
    const happened = reason ? `${program}: ${reason}` : `${program} ${this.#ending || 'did not answer'}`
    return [happened, ...this.#printed].join('\n')
  }

  async #end(): Promise<void> {
    const started = this.#started
    try {
      if (started) {
        started.child.stdin?.end()
        await Promise.race([started.ended.catch(() => undefined), sleep(FAREWELL_MS)])
        // Launchers such as npx may end without the server that they have started.
        await started.end(GRACE_MS)
      }
    } finally {
      // Whoever waits for an answer learns that there is none, also where the system refuses to end the rest.
      this.onclose?.()
    }
  }

  #receive(line: string, isWhole: boolean): void {
    // Looked at before it is parsed: a failure to parse takes so long that a program which prints without end would hold up
    // the host.
    const isMessage = line.length >= SHORTEST_MESSAGE && /^\s*[[{]/.test(line)
    try {
      if (isMessage) this.onmessage?.(isWhole ? readMessage(line) : refuseMessage(line))
      else this.#keep(line)
    } catch {
      // Some programs print their log between the messages.
      this.#keep(line)
    }
  }

  #keep(line: string): void {
    if (!line.trim()) return
    // A copy, since a part of a text keeps the whole of it in memory.
    const isLong = line.length > KEPT_LENGTH
    this.#printed.push(isLong ? Buffer.from(line.slice(0, KEPT_LENGTH)).toString() : line)
    if (this.#printed.length > KEPT_LINES) this.#printed.shift()
  }
}

function readMessage(line: string): JSONRPCMessage {
  let given: unknown
  try {
    given = parseForeignJson(line)
  } catch (error) {
    if (Object(error).code === 'EFBIG') return refuseMessage(line)
    throw error
  }
  return fitMessage(given)
}

/** Where the id of a message may stand: before all that has parts of its own, or behind it. */
const IDS = [/^\s*\{[^{}[\]]*?"id":\s*(\d+)/, /"id":\s*(\d+)[^{}[\]]*\}\s*$/]
const WHERE_IDS_STAND = 1000

/** Answers in place of a message that is too large: whoever has asked would else wait for an hour. */
function refuseMessage(line: string): JSONRPCMessage {
  const ends = [line.slice(0, WHERE_IDS_STAND), line.slice(-WHERE_IDS_STAND)]
  const [id] = IDS.flatMap((place, index) => ends[index]?.match(place)?.[1] ?? [])
  if (!id) throw new Error(TOO_LARGE)
  return { jsonrpc: '2.0', id: Number(id), error: { code: -32000, message: TOO_LARGE } }
}

function describeEnding({ exitCode, endedBy }: Ending): string {
  return endedBy ? `was ended by ${endedBy}` : `ended with exit code ${exitCode}`
}

/**
 * A picture comes as one line of megabytes, in thousands of pieces: they are joined once. Of a line that is too long, only
 * the beginning and the end are kept.
 */
function splitLines(take: (line: string, isWhole: boolean) => void): (piece: string) => void {
  let pieces: string[] = []
  let length = 0
  return (piece) => {
    const lines = piece.split('\n')
    const rest = lines.pop() ?? ''
    for (const line of lines) {
      take([...pieces, line].join('').replace(/\r$/, ''), length <= LONGEST_MESSAGE)
      pieces = []
      length = 0
    }
    length += rest.length
    if (rest) pieces.push(rest)
    if (length > LONGEST_MESSAGE) pieces.splice(1, pieces.length - 2)
  }
}

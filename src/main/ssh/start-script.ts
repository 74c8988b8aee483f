/**
 * Runs a script on a server, in its plain shell, whichever one the user has there. The shell reads the script from its
 * input: a command line has a limited length, each shell reads it in its own way, and all users of the server see it.
 */
import { Transform, type TransformCallback } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import type { ClientChannel } from 'ssh2'
import { errorMessage } from '#shared/error-message.ts'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import { markCommand } from '../commands/marks.ts'
import type { Ending, FollowedProcess, StartedCommand } from '../commands/start-command.ts'
import { lostWhileRunning } from './failure.ts'
import { quoteFolder } from './quote-folder.ts'
import type { Server } from './server.ts'

interface ScriptOptions {
  cwd?: string | undefined
  env?: Record<string, string>
  /** The encoding of the script's output. */
  encoding?: BufferEncoding
}

const SHELL = `exec /bin/sh -c 'eval "$(cat)"'`
/** Greetings and warnings from what a shell reads at each start stand before this, in both outputs. */
const STARTED = /zenthari-(\d+|nowhere)\n/
/** Some greetings never end, so only their last part is searched for the start of the script. */
const MOST_GREETING = 64 * 1024
/** How long a shell may take to start: one of its start files may ask a question that nobody answers. */
const LONGEST_START_MS = 30_000
/** How much longer than the command's own `grace` the server may take to end it. */
const LONGEST_END_MS = 5000

/**
 * The caller has to read both outputs. Fails when the script could not start. If the line is lost meanwhile, the script ends
 * without exit code and signal.
 */
export async function startScript(
  server: Server,
  script: string,
  { cwd, env = {}, encoding }: ScriptOptions = {},
): Promise<StartedCommand<FollowedProcess>> {
  // At the first level below an SSH server, bash reads what is meant for terminals, greetings included.
  const { mark, env: marked } = markCommand({ ...env, SHLVL: '1' })
  const channel = await server.startCommand(SHELL)
  // `ssh2` would close the channel as soon as both outputs have ended, and some servers tell the exit code only then.
  channel.destroy = () => channel
  const leader = Promise.withResolvers<string>()
  const stdout = channel.pipe(new TextOutput(leader.resolve, encoding))
  const stderr = channel.stderr.pipe(new TextOutput())
  const child = { stdout, stderr, exitCode: null, signalCode: null }
  // Undefined when the line was lost.
  const closed = new Promise<number | null | undefined>((resolve) => channel.once('close', resolve))
  Promise.all([closed, stdout.unbegun, stderr.unbegun]).then(([code, ...said]) => {
    const words = said.join('').trim()
    const reason = `The server runs no POSIX shell for this user${words ? `: ${words}` : '.'}`
    leader.reject(code === undefined ? lostWhileRunning() : new Error(reason))
  })
  const hasExited = followExit(channel, child)
  const outputs = [stdout, stderr].map((stream) => new Promise((resolve) => stream.once('end', resolve)))
  const givenUp = Promise.withResolvers<unknown>()
  const ended = Promise.race([Promise.all([hasExited, ...outputs]), givenUp.promise])
    .then((): Ending => ({ exitCode: child.exitCode, endedBy: child.signalCode }))
    .finally(() => {
      // Background processes may go on printing, which nobody reads any more.
      for (const output of [channel, channel.stderr]) output.unpipe().resume()
      server.leaveCommand(channel)
    })
  channel.end(
    [
      ...Object.entries(marked).map(([name, value]) => `export ${name}=${quoteForShell(value ?? '')}`),
      ...(cwd ? [`cd ${quoteFolder(cwd)} 2>/dev/null || { echo zenthari-nowhere; exit; }`] : []),
      'echo zenthari-$$; echo zenthari-$$ >&2',
      // The shell itself prints a message when a signal ends the script.
      'exec 3>&2 2>/dev/null',
      // A server signals the group of this shell only for as long as it lives, and a script may not end with the first signal.
      'trap : TERM',
      '( exec 2>&3 3>&-',
      script,
      ')',
      // A mark ends each output: the exit code comes before output that is still on its way, and what goes on in the
      // background keeps the output open.
      'code=$?; echo zenthari-$$-end; echo zenthari-$$-end >&3; exit $code',
    ].join('\n'),
  )
  const readRest = () => [stdout, stderr].map((stream) => stream.resume())
  const timer = setTimeout(() => {
    leader.reject(new Error("The user's shell on the server does not get as far as to run a command."))
    channel.close()
  }, LONGEST_START_MS)
  const id = await leader.promise
    .finally(() => clearTimeout(timer))
    .catch((error) => {
      readRest()
      throw error
    })
  if (id === 'nowhere') {
    readRest()
    throw new Error(`The working folder does not exist: ${cwd}`)
  }
  const end = async (grace: number) => {
    readRest()
    void hasExited.then(givenUp.resolve)
    // Some servers take no further command until this one has ended, not even the one that ends it.
    signalTo(channel, 'TERM')
    const timer = setTimeout(signalTo, grace, channel, 'KILL')
    void ended.finally(() => clearTimeout(timer))
    const hasEnded = endScript(server, id, mark, grace)
      .catch((error) => console.error('[SSH] A command could not be ended:', errorMessage(error)))
      .then(() => ended)
    if (await Promise.race([hasEnded, sleep(grace + LONGEST_END_MS)])) return
    // Some servers do not end what the command has started. Its output is not read any more.
    channel.unpipe().close()
    channel.stderr.unpipe()
    givenUp.resolve(undefined)
  }
  return { child, ended, end }
}

/**
 * Fails as soon as the signal aborts, even while the server does not answer or has no room for another command. A command
 * that still starts after that is ended.
 */
export async function unlessStopped(
  starting: Promise<StartedCommand<FollowedProcess>>,
  signal: AbortSignal,
): Promise<StartedCommand<FollowedProcess>> {
  const started = await unlessAborted(starting, signal)
  if (started && !signal.aborted) return started
  starting.then(({ end }) => end(0)).catch((error) => console.error('[SSH]', errorMessage(error)))
  throw signal.reason
}

interface OwnParts {
  outgoing: { id: number; state: string }
  _client: { _protocol: { signal(channel: number, name: string): void } }
}

/**
 * Not every server heeds a signal over the channel. `ssh2` itself sends none once the input has ended, which servers do not
 * mind.
 */
function signalTo(channel: ClientChannel, name: 'TERM' | 'KILL'): void {
  const { outgoing, _client } = channel as unknown as OwnParts
  if (outgoing.state === 'eof') _client._protocol.signal(outgoing.id, name)
}

/**
 * What the script itself prints, without the greeting before it. Keeps everything until somebody reads it, since the script
 * begins before its caller knows of it.
 */
class TextOutput extends Transform {
  bytesRead = 0
  /** Settles only when it ends before the script has begun, with what was said instead. */
  readonly unbegun: Promise<string>
  readonly #onBegin: (leader: string) => void
  readonly #endUnbegun: (words: string) => void
  #greeting: Buffer | undefined = Buffer.alloc(0)
  /** The mark that is printed after the script. */
  #end = ''
  /** The latest bytes, which may be the beginning of that mark. */
  #held = Buffer.alloc(0)
  #isOver = false

  constructor(onBegin: (leader: string) => void = () => undefined, encoding: BufferEncoding = 'utf8') {
    super()
    const { promise, resolve } = Promise.withResolvers<string>()
    this.unbegun = promise
    this.#endUnbegun = resolve
    this.#onBegin = onBegin
    this.setEncoding(encoding)
  }

  override _transform(piece: Buffer, _encoding: string, done: TransformCallback): void {
    const output = this.#greeting ? this.#readGreeting(this.#greeting, piece) : piece
    if (output && !this.#isOver) this.#pass(output)
    done()
  }

  override _flush(done: TransformCallback): void {
    if (this.#greeting) this.#endUnbegun(this.#greeting.toString())
    done(null, this.#isOver ? null : this.#held)
  }

  /** Answers what stands behind the greeting, once that has ended. */
  #readGreeting(before: Buffer, piece: Buffer): Buffer | undefined {
    this.#greeting = Buffer.concat([before.subarray(-MOST_GREETING), piece])
    const found = this.#greeting.toString('latin1').match(STARTED)
    if (!found?.[1]) return undefined
    const rest = this.#greeting.subarray((found.index ?? 0) + found[0].length)
    this.#greeting = undefined
    this.#end = `${found[0].trim()}-end\n`
    this.#onBegin(found[1])
    return rest
  }

  #pass(piece: Buffer): void {
    const bytes = Buffer.concat([this.#held, piece])
    const end = bytes.indexOf(this.#end)
    this.#isOver = end >= 0
    let length = this.#isOver ? end : Math.max(0, bytes.length - this.#end.length + 1)
    while (!this.#isOver && !this.#end.startsWith(bytes.toString('latin1', length))) length++
    this.#held = bytes.subarray(length)
    this.bytesRead += length
    this.push(bytes.subarray(0, length))
    if (this.#isOver) this.push(null)
  }
}

type RemoteProcess = { stdout: TextOutput; stderr: TextOutput } & {
  exitCode: number | null
  signalCode: NodeJS.Signals | null
}

function followExit(channel: ClientChannel, child: RemoteProcess): Promise<void> {
  return new Promise((resolve) => {
    channel.once('exit', (code: number | null, signal: NodeJS.Signals | null) => {
      child.exitCode = code
      child.signalCode = signal ?? null
      resolve()
    })
    channel.once('close', resolve)
  })
}

/**
 * Ends all that a script has started: its own group, and whatever carries its mark. Closing the channel would end nothing.
 */
async function endScript(server: Server, leader: string, mark: string, grace: number): Promise<void> {
  const channel = await server.startAtOnce(SHELL)
  const closed = new Promise((resolve) => channel.once('close', resolve))
  channel.resume().stderr.resume()
  channel.end(`
    left() { grep -ls ${quoteForShell(mark)} /proc/[0-9]*/environ | cut -d / -f 3; kill -0 -- -${leader} && echo -${leader}; }
    end() { signal=$1; shift; [ "$1" ] && kill -s "$signal" -- "$@"; }
    end TERM $(left)
    for moment in ${'. '.repeat(Math.ceil(grace / 50))}; do [ "$(left)" ] || exit; sleep 0.05; done
    end KILL $(left)`)
  await closed
}

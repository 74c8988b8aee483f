/**
 * What all files and commands of a saved connection share: one line, opened by the first request and again by the next
 * one when it is lost, with one channel for files and a few for commands.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { ClientChannel, SFTPWrapper } from 'ssh2'
import { errorMessage } from '#shared/error-message.ts'
import type { SshFailureCode } from '#shared/services/ssh.ts'
import { Disk } from './disk.ts'
import { ConnectionFailure, isLost } from './failure.ts'
import type { Line } from './line.ts'

interface Opened {
  line: Promise<Line>
  disk?: Promise<Disk>
}

/** Servers take ten channels by default. One is for files, and one stays free to end a command. */
const MOST_COMMANDS = 8
/**
 * How long no sign-in is tried after a refused one. Some servers lock out whoever gives a wrong password five times in ten
 * minutes, and a window asks for many things, some with each letter of a message. The pause grows until the user has changed
 * something.
 */
const FIRST_PAUSE_MS = 30_000
const PAUSE_GROWTH = 4
const REFUSALS = new Set<SshFailureCode>(['SIGN_IN_REFUSED', 'SIGN_IN_OTHER'])
/** A server that only restarts its SSH service is back after this time. */
const BACK_SOON_MS = 2000
/** How long a server may refuse a channel while no command has one. After that, it allows too few. */
const REFUSING_MS = 3000
const MOST_REFUSALS = 4

export class Server {
  readonly #connect: () => Promise<Line>
  #opened: Opened | undefined
  #refusal: { failure: unknown; until: number; pause: number } | undefined
  /** How many commands have a channel or are getting one. */
  #running = 0
  readonly #begun = new Set<ClientChannel>()
  readonly #left = new Set<ClientChannel>()
  readonly #waiting: (() => void)[] = []
  readonly #uncleaned: (() => Promise<unknown>)[] = []

  constructor(connect: () => Promise<Line>) {
    this.#connect = connect
  }

  line = async (): Promise<Line> => (await this.#openCertain()).line

  async disk(): Promise<Disk> {
    const opened = await this.#openCertain()
    opened.disk ??= this.#openDisk(opened)
    const disk = await opened.disk
    for (const clean of this.#uncleaned.splice(0)) void this.#clean(clean)
    return disk
  }

  /**
   * For requests that do no harm when they are made twice. Such a request may be the first to notice that the line is gone,
   * and is then repeated.
   */
  async reading<Value>(read: (disk: Disk) => Promise<Value>): Promise<Value> {
    try {
      return await read(await this.disk())
    } catch (error) {
      if (!isLost(error)) throw error
      return read(await this.disk())
    }
  }

  /** Waits while too many commands run. Whoever starts one calls `leaveCommand` when it has ended. */
  async startCommand(command: string): Promise<ClientChannel> {
    if (this.#running === MOST_COMMANDS) await new Promise<void>((resolve) => this.#waiting.push(resolve))
    else this.#running++
    // The channel that was left longest ago is closed, and what still runs there loses its output.
    if (this.#running + this.#left.size > MOST_COMMANDS) this.#left.values().next().value?.close()
    try {
      const channel = await this.startAtOnce(command)
      this.#begun.add(channel)
      return channel
    } catch (error) {
      this.#makeRoom()
      throw error
    }
  }

  /** Starts a command that ends another one, and so must not wait until one has ended. */
  async startAtOnce(command: string): Promise<ClientChannel> {
    try {
      return await this.#openChannel(await this.line(), command)
    } catch (error) {
      // The shell gets its script over the channel, so nothing was done yet and the command can be started again.
      if (!isLost(error)) throw error
      return this.#openChannel(await this.line(), command)
    }
  }

  /**
   * Tries again while the server has no room: it may take fewer channels than usual, and counts one for a moment after its
   * end.
   */
  async #openChannel(line: Line, command: string): Promise<ClientChannel> {
    const patientUntil = performance.now() + REFUSING_MS
    let refusals = 0
    for (let pause = 10; ; pause = Math.min(pause * 2, 500)) {
      try {
        return await ask<ClientChannel>(line, (done) => line.client.exec(command, done))
      } catch (error) {
        if (error instanceof ConnectionFailure) throw error
        const isFull = error instanceof Error && 'reason' in error
        if (isFull && !this.#begun.size && performance.now() > patientUntil) throw tooFewSessions(error)
        if (!isFull) closeRefused(line)
        // Some servers refuse a command now and then, when it begins as another one ends.
        if (!isFull && ++refusals === MOST_REFUSALS) throw commandRefused(error)
        await sleep(pause)
      }
    }
  }

  /**
   * Frees the place of a command that has ended. What it has left running in the background may go on printing, as long as
   * nobody else needs the channel.
   */
  leaveCommand(channel: ClientChannel): void {
    this.#begun.delete(channel)
    this.#makeRoom()
    if (!channel.writable && !channel.readable) {
      channel.close()
      return
    }
    this.#left.add(channel)
    channel.once('close', () => this.#left.delete(channel))
    // Each left channel keeps what has arrived. A server that closes none of them would fill the memory.
    if (this.#left.size > 2 * MOST_COMMANDS) this.end()
  }

  #makeRoom(): void {
    const next = this.#waiting.shift()
    if (next) next()
    else this.#running--
  }

  /**
   * Removes what was left on the server when something failed. After a lost line, even if only that of an upload, this waits
   * for the next request, and the caller does not wait for it.
   */
  async cleanUp(error: unknown, clean: () => Promise<unknown>): Promise<void> {
    if (!isLost(error)) return this.#clean(clean)
    this.#uncleaned.push(clean)
    setTimeout(() => this.disk().catch(() => undefined), BACK_SOON_MS).unref()
  }

  /** A refused sign-in may succeed by now: the user has changed the password, or the server its mind. */
  tryAgain(): void {
    this.#refusal = undefined
  }

  /** The next request connects anew. */
  end(): void {
    this.#refusal = undefined
    const opened = this.#opened
    this.#opened = undefined
    opened?.line.then(
      (line) => line.end(),
      () => undefined,
    )
  }

  /** Ends the line without waiting for the server: all requests that have no answer yet fail. */
  cut(): void {
    this.#opened?.line.then(
      (line) => line.cut(),
      () => undefined,
    )
  }

  /**
   * Makes sure that the line still stands. A request that was sent over a lost line cannot simply be repeated, since it may
   * have been carried out.
   */
  async #openCertain(): Promise<Opened> {
    const opened = this.#open()
    await (await opened.line).whenCertain()
    return this.#open()
  }

  #open(): Opened {
    if (this.#opened) return this.#opened
    const opened: Opened = { line: this.#tryToConnect() }
    this.#opened = opened
    const forget = () => {
      if (this.#opened === opened) this.#opened = undefined
    }
    opened.line.then((line) => {
      line.gone.addEventListener('abort', forget)
      if (line.gone.aborted) forget()
    }, forget)
    return opened
  }

  async #tryToConnect(): Promise<Line> {
    if (this.#refusal && performance.now() < this.#refusal.until) throw this.#refusal.failure
    try {
      const line = await this.#connect()
      this.#refusal = undefined
      return line
    } catch (error) {
      if (error instanceof ConnectionFailure && REFUSALS.has(error.code)) {
        const pause = this.#refusal ? this.#refusal.pause * PAUSE_GROWTH : FIRST_PAUSE_MS
        this.#refusal = { failure: error, until: performance.now() + pause, pause }
      }
      throw error
    }
  }

  async #clean(clean: () => Promise<unknown>): Promise<void> {
    try {
      await clean()
    } catch (error) {
      if (isLost(error)) this.#uncleaned.push(clean)
      else console.error('[SSH] Something is left on the server:', error)
    }
  }

  async #openDisk(opened: Opened): Promise<Disk> {
    try {
      const line = await opened.line
      const sftp = await ask<SFTPWrapper>(line, (done) => line.client.sftp(done))
      // The program that serves the files may end alone.
      sftp.once('close', () => {
        delete opened.disk
      })
      return new Disk(line, sftp)
    } catch (error) {
      delete opened.disk
      if (error instanceof ConnectionFailure) throw error
      // `ssh2` has taken text that the shell prints for the length of a message.
      if (/^Packet length \d/.test(errorMessage(error))) throw shellPrints(error)
      throw new Error(`The server gives no access to files (SFTP): ${errorMessage(error)}`, { cause: error })
    }
  }
}

interface OwnParts {
  _chanMgr: { _channels: Record<string, { subtype?: string; _callbacks?: unknown[]; close(): void }> }
}

/** `ssh2` leaves the channel of a refused command open, and the server would count it as one of its few. */
function closeRefused({ client }: Line): void {
  const { _channels } = (client as unknown as OwnParts)._chanMgr
  for (const channel of Object.values(_channels)) {
    const isAsked = channel._callbacks?.length !== 0
    if (!isAsked && !channel.subtype) channel.close()
  }
}

/** The server may run no commands for this user, or have no room for another one at this moment. */
function commandRefused(cause: unknown): Error {
  const reason = 'The server has refused to run a command, and this needs one.'
  return Object.assign(new Error(reason, { cause }), { words: { reason: 'commandRefused' } })
}

function shellPrints(cause: unknown): Error {
  const reason =
    "What this user's shell prints at its start, as in .bashrc, gets into the way of the files (SFTP). Let it print only in terminals."
  return Object.assign(new Error(reason, { cause }), { words: { reason: 'shellPrints' } })
}

/** The session that serves files counts as well, so commands need a second one. */
function tooFewSessions(cause: Error): Error {
  const reason =
    'The server allows too few sessions at the same time. "MaxSessions" in its SSH settings must be 2 or more.'
  return Object.assign(new Error(reason, { cause }), { words: { reason: 'tooFewSessions' } })
}

type Done<Value> = (error: Error | undefined, value: Value) => void

/** `ssh2` throws when the line is gone already. The failure is then that of the line. */
function ask<Value>(line: Line, request: (done: Done<Value>) => void): Promise<Value> {
  line.expectAnswer()
  return new Promise<Value>((resolve, reject) => {
    request((error, value) => (error ? reject(error) : resolve(value)))
  }).catch((error) => {
    throw line.gone.aborted ? line.gone.reason : error
  })
}

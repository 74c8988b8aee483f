/** What a terminal prints: kept for whoever opens it later, and sent to its view as fast as that draws it. */
import type { ClientChannel } from 'ssh2'
import type { TerminalOutput } from '#shared/services/ssh.ts'
import { KeptOutput } from './kept-output.ts'

/** A terminal that prints more than its view has drawn waits, so that Ctrl+C is seen at once. */
const MOST_UNDRAWN = 1024 * 1024
/** A page that gets thousands of pieces a second can do nothing else. */
const SEND_MS = 8

export class ViewedOutput {
  readonly #kept = new KeptOutput()
  readonly #send: (output: TerminalOutput) => void
  readonly #findChannel: () => ClientChannel | undefined
  #isWatched = false
  /** The positions up to which output was sent and drawn, in all that was printed. */
  #sent = 0
  #drawn = 0
  #unsent: Buffer[] = []
  #timer: NodeJS.Timeout | undefined

  constructor(send: (output: TerminalOutput) => void, findChannel: () => ClientChannel | undefined) {
    this.#send = send
    this.#findChannel = findChannel
  }

  get isEmpty(): boolean {
    return !this.#kept.end
  }

  get isOnSecondScreen(): boolean {
    return this.#kept.isOnSecondScreen
  }

  watch(): TerminalOutput {
    this.#unsent = []
    const data = this.#kept.read()
    this.#isWatched = true
    this.#sent = this.#kept.end
    this.#drawn = this.#sent - data.length
    return { data, end: this.#sent }
  }

  unwatch(): void {
    this.#isWatched = false
    this.#unsent = []
    this.#findChannel()?.resume()
  }

  /** The view has drawn all before `end`. */
  confirm(end: number): void {
    this.#drawn = Math.max(this.#drawn, end)
    if (this.#kept.end - this.#drawn < MOST_UNDRAWN / 2) this.#findChannel()?.resume()
  }

  print(data: Buffer): void {
    this.#kept.add(data)
    if (!this.#isWatched) return
    this.#unsent.push(data)
    // Output after a pause goes at once: mostly it is the letter that the user has typed.
    if (!this.#timer) this.flush()
    if (this.#kept.end - this.#drawn > MOST_UNDRAWN) this.#findChannel()?.pause()
  }

  flush(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    if (!this.#unsent.length) return
    const data = Buffer.concat(this.#unsent)
    this.#unsent = []
    this.#sent += data.length
    this.#send({ data, end: this.#sent })
    this.#timer = setTimeout(() => this.flush(), SEND_MS)
  }
}

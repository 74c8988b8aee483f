/** An answer that is shown while it is written, in one message of the platform. */
import { setTimeout as sleep } from 'node:timers/promises'
import { NotYet } from './failures.ts'
import type { GrowingMessage } from './platform.ts'

/** Platforms count the changes of a message. */
const BETWEEN_UPDATES_MS = 500
/** For an answer that its chat waits for in vain. */
const INTERRUPTED = '⚠️ 回复已中断。\nInterrupted.'

export class GrowingReply {
  readonly #message: GrowingMessage
  readonly #over = new AbortController()
  #text = ''
  #showing: Promise<void> | undefined

  constructor(message: GrowingMessage) {
    this.#message = message
  }

  /** Takes all that there is of the answer by now. The latest one is always shown, and never behind a later one. */
  update(text: string): void {
    this.#text = text
    if (this.#over.signal.aborted) return
    this.#showing ??= this.#showLatest().finally(() => {
      this.#showing = undefined
    })
  }

  /** Answers what did not fit in. */
  async finish(text: string): Promise<string> {
    this.#over.abort()
    await this.#showing
    const [start, rest] = this.#message.cut(text)
    await this.#message.show(start, true)
    return rest
  }

  async interrupt(): Promise<void> {
    const text = this.#text.trim()
    await this.finish(text ? `${text}\n\n${INTERRUPTED}` : INTERRUPTED)
  }

  async #showLatest(): Promise<void> {
    const { signal } = this.#over
    for (let shown = ''; shown !== this.#text && !signal.aborted; ) {
      shown = this.#text
      try {
        await this.#message.show(this.#message.cut(shown)[0], false)
      } catch (error) {
        // The next one brings all of it. While there is no connection, each of them fails.
        if (!(error instanceof NotYet)) console.warn('[PluginStream] An update was not taken:', error)
      }
      await sleep(BETWEEN_UPDATES_MS, undefined, { signal }).catch(() => undefined)
    }
  }
}

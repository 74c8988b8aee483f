/** An answer that is shown while it is written, in one message of the platform. */
import { setTimeout as sleep } from 'node:timers/promises'
import { NotYet } from './failures.ts'
import type { GrowingMessage } from './platform.ts'

/** Platforms count the changes of a message. */
const BETWEEN_UPDATES_MS = 500
/** After one that was not taken, unless the platform wishes for another time. */
const BEFORE_REPEAT_MS = 2000
/** For an answer that its chat waits for in vain. */
const INTERRUPTED = '⚠️ 回复已中断。\nInterrupted.'
/** Every letter frees at least one byte of the message, however the platform counts. */
const ROOM_FOR_NOTE = 100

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
    const [start, rest] = this.#message.cut(text)
    const shown = rest ? start.slice(0, -ROOM_FOR_NOTE) : text
    await this.finish(shown ? `${shown}\n\n${INTERRUPTED}` : INTERRUPTED)
  }

  async #showLatest(): Promise<void> {
    const { signal } = this.#over
    for (let shown = ''; shown !== this.#text && !signal.aborted; ) {
      const text = this.#text
      let waitMs = BETWEEN_UPDATES_MS
      try {
        await this.#message.show(this.#message.cut(text)[0], false)
        shown = text
      } catch (error) {
        if (error instanceof NotYet) waitMs = error.waitMs ?? BEFORE_REPEAT_MS
        else {
          // The next one brings all of it.
          shown = text
          console.warn('[PluginStream] An update was not taken:', error)
        }
      }
      await sleep(waitMs, undefined, { signal }).catch(() => undefined)
    }
  }
}

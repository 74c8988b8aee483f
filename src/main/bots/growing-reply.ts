/** An answer that is shown while it is written, in one message of the platform. */
import { setTimeout as sleep } from 'node:timers/promises'
import { NotYet } from './failures.ts'
import type { GrowingMessage } from './platform.ts'

/** Platforms limit how often a message may change. */
const BETWEEN_UPDATES_MS = 500
/** The wait after an update that was refused, unless the platform names another time. */
const BEFORE_REPEAT_MS = 2000
/** Ends an answer whose rest will not come. */
const INTERRUPTED = '⚠️ 回复已中断。\nInterrupted.'
/**
 * How many letters are cut off a full message to make room for `INTERRUPTED`. Each frees at least one byte, however the
 * platform counts.
 */
const ROOM_FOR_NOTE = 100

export class GrowingReply {
  readonly #message: GrowingMessage
  readonly #over = new AbortController()
  #text = ''
  #showing: Promise<void> | undefined

  constructor(message: GrowingMessage) {
    this.#message = message
  }

  /** `text` is the answer as far as it is written. Some updates are skipped, but the latest one is always shown. */
  update(text: string): void {
    this.#text = text
    if (this.#over.signal.aborted) return
    this.#showing ??= this.#showLatest().finally(() => {
      this.#showing = undefined
    })
  }

  /** Shows the whole answer, and returns what did not fit into the message. */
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
          // A refused update is not repeated: the next one brings the whole text again.
          shown = text
          console.warn('[PluginStream] An update was not taken:', error)
        }
      }
      await sleep(waitMs, undefined, { signal }).catch(() => undefined)
    }
  }
}

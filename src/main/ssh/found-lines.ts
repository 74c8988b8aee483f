/** What `grep` has found on a server, looked at again with the matcher of this machine. */
import { Worker } from 'node:worker_threads'
import type { GrepMatch, GrepRest } from '#shared/services/file-operations.ts'
import { COUNTING_MS, MAX_RESULTS, takeExcerpt } from '../ipc/fs/searched-files.ts'

interface FoundLine extends GrepMatch {
  /** Nobody can look at its end again. */
  isCut: boolean
}

/**
 * Lines pass from `look` in batches to the worker, whose answers `#take` sorts into `results`
 * until that holds MAX_RESULTS, and from then on into counts per file in `more`.
 */
export class FoundLines {
  readonly results: GrepMatch[] = []
  readonly more: GrepRest['more'] = []
  readonly #worker: Worker
  readonly #isOneFile: boolean
  /** Sent together. */
  #next: FoundLine[] = []
  /**
   * Batches that the worker has not answered yet, the oldest first. An answer names no batch, so
   * `#take` pairs the two by order alone.
   */
  readonly #underWay: FoundLine[][] = []
  #countingEnds = Number.POSITIVE_INFINITY
  readonly #done = Promise.withResolvers<boolean>()
  #isWaitedFor = false

  constructor(expression: string, isOneFile: boolean) {
    this.#isOneFile = isOneFile
    this.#worker = new Worker(new URL('./matching-worker.ts', import.meta.url), { workerData: expression })
    this.#worker.on('message', (places: number[]) => this.#take(places))
    this.#worker.on('error', this.#done.reject)
    // The worker may fail before anybody waits, and without this handler that would be an
    // unhandled rejection. A later `whenLookedAt` still rejects if batches are under way.
    this.#done.promise.catch(() => undefined)
  }

  /** All that fit are there, and the others have been counted for a while. */
  get isEnough(): boolean {
    return this.#countingEnds < Number.POSITIVE_INFINITY && performance.now() > this.#countingEnds
  }

  look(line: FoundLine): void {
    // Only the first line of a batch schedules a send, so lines that arrive in one go share a
    // message.
    if (!this.#next.length) queueMicrotask(() => this.#send())
    this.#next.push(line)
  }

  /** False when that takes longer than there is time. */
  async whenLookedAt(time: number): Promise<boolean> {
    this.#send()
    // Until this is set, `#take` does not settle `#done`: the queue may run empty between batches
    // while more lines are still to come.
    this.#isWaitedFor = true
    if (!this.#underWay.length) return true
    const timer = setTimeout(() => this.#done.resolve(false), Math.max(0, time))
    return this.#done.promise.finally(() => clearTimeout(timer))
  }

  end(): void {
    void this.#worker.terminate()
  }

  #send(): void {
    if (!this.#next.length) return
    this.#underWay.push(this.#next)
    this.#worker.postMessage(this.#next.map(({ text }) => text))
    this.#next = []
  }

  #take(places: number[]): void {
    const lines = this.#underWay.shift() ?? []
    for (const [index, line] of lines.entries()) {
      const place = places[index] ?? -1
      // A cut line stays even at -1, as its match may lie in the part that is gone.
      if (place >= 0 || line.isCut) this.#add(line, place)
    }
    if (this.#isWaitedFor && !this.#underWay.length) this.#done.resolve(true)
  }

  #add({ file, line, text }: GrepMatch, place: number): void {
    if (this.results.length < MAX_RESULTS) {
      this.results.push({ file: this.#isOneFile ? '' : file, line, text: takeExcerpt(text, place) })
      if (this.results.length === MAX_RESULTS) this.#countingEnds = performance.now() + COUNTING_MS
      return
    }
    // Only the last entry is compared, so files in the order a, a, b, a give a: 2, b: 1, a: 1.
    const last = this.more.at(-1)
    if (last?.file === file) last.lines++
    else this.more.push({ file, lines: 1 })
  }
}

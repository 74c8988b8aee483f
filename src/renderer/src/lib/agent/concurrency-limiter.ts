/** Lets a number of tasks run at once and the others wait their turn. */
export class ConcurrencyLimiter {
  readonly maxConcurrent: number
  #running = 0
  readonly #waiting: (() => void)[] = []

  constructor(maxConcurrent: number) {
    this.maxConcurrent = maxConcurrent
  }

  get activeCount() {
    return this.#running
  }
  get waitingCount() {
    return this.#waiting.length
  }

  /** Settles once the caller holds a place, and fails when the signal is aborted before that. */
  async acquire(signal?: AbortSignal): Promise<void> {
    if (signal?.aborted) throw new DOMException('Aborted', 'AbortError')
    if (this.#running < this.maxConcurrent) {
      this.#running++
      return
    }
    await new Promise<void>((resolve, reject) => {
      const grant = () => {
        signal?.removeEventListener('abort', leave)
        this.#running++
        resolve()
      }
      const leave = () => {
        this.#waiting.splice(this.#waiting.indexOf(grant), 1)
        reject(new DOMException('Aborted', 'AbortError'))
      }
      this.#waiting.push(grant)
      signal?.addEventListener('abort', leave, { once: true })
    })
  }

  /** Hands the place to the next in line within this call, so that no newcomer gets ahead. */
  release(): void {
    this.#running = Math.max(0, this.#running - 1)
    this.#waiting.shift()?.()
  }

  async run<Result>(task: () => Promise<Result>, signal?: AbortSignal): Promise<Result> {
    await this.acquire(signal)
    try {
      return await task()
    } finally {
      this.release()
    }
  }
}

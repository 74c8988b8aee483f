/**
 * Work beside the page, for what would hold it up. It can also go on for ever, when a hostile text finds a weak pattern
 * or an endless layout: a worker that is silent for too long is ended, and the next request gets a new one.
 */
export type WorkerRequest<Request> = { id: number; request: Request } | { id: number; isOver: true }

export interface WorkerAnswer<Answer> {
  id: number
  answer?: Answer
  isLast: boolean
}

const LONGEST_SILENCE_MS = 20_000

interface Waiting<Answer> {
  onAnswer(answer: Answer): void
  onSilence?(): void
}

/**
 * Returns a function that sends a request to the worker. The answer may come in parts, and what that function returns stops
 * them. `isRare`: the worker also ends when nobody has asked for a while, and gives back the memory that it has taken.
 */
export function createWatchedWorker<Request, Answer>(start: () => Worker, { isRare = false } = {}) {
  let worker: Worker | undefined
  let silence: ReturnType<typeof setTimeout> | undefined
  let lastId = 0
  const waiting = new Map<number, Waiting<Answer>>()

  const watch = () => {
    clearTimeout(silence)
    silence = waiting.size || isRare ? setTimeout(end, LONGEST_SILENCE_MS) : undefined
  }
  const end = () => {
    worker?.terminate()
    worker = undefined
    const unanswered = [...waiting.values()]
    waiting.clear()
    for (const { onSilence } of unanswered) onSilence?.()
  }
  const connect = () => {
    const started = start()
    started.onmessage = ({ data }: MessageEvent<WorkerAnswer<Answer>>) => {
      const asker = waiting.get(data.id)
      if (data.isLast) waiting.delete(data.id)
      watch()
      if (data.answer !== undefined) asker?.onAnswer(data.answer)
    }
    // The worker's file could not be loaded.
    started.onerror = end
    return started
  }
  const post = (message: WorkerRequest<Request>) => {
    worker ??= connect()
    worker.postMessage(message)
  }

  return (request: Request, asker: Waiting<Answer>): (() => void) => {
    const id = ++lastId
    waiting.set(id, asker)
    post({ id, request })
    if (waiting.size === 1) watch()
    return () => {
      if (waiting.delete(id)) post({ id, isOver: true })
    }
  }
}

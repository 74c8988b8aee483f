import { Worker } from 'node:worker_threads'

/** Stops a worker that collects too much: a list of every file of a large disk would take several gigabytes. */
const LARGEST_HEAP = 500_000_000
const HEAP_CHECK_MS = 250

/**
 * Runs a worker until it ends, its time or memory is used up or nobody waits for it any more, and answers all that
 * it has posted. Fails when the worker does.
 */
export async function runWorker<Message>(
  script: URL,
  task: object,
  { signal, limit = 30_000 }: { signal: AbortSignal | undefined; limit?: number },
): Promise<Message[]> {
  signal?.throwIfAborted()
  const messages: Message[] = []
  const worker = new Worker(script, { workerData: task })
  const timeIsUp = Promise.withResolvers<void>()
  const timer = setTimeout(timeIsUp.resolve, limit)
  signal?.addEventListener('abort', () => timeIsUp.resolve(), { once: true })
  // The heap is checked here and not by the worker's own limit: at that the whole process may end.
  const heapCheck = setInterval(async () => {
    const heap = await worker.getHeapStatistics().catch(() => null)
    if (heap && heap.used_heap_size > LARGEST_HEAP) timeIsUp.resolve()
  }, HEAP_CHECK_MS)
  const ended = new Promise((resolve, reject) => {
    worker.on('message', (message) => messages.push(message))
    worker.once('error', reject).once('exit', resolve)
  })
  try {
    await Promise.race([ended, timeIsUp.promise])
    return messages
  } finally {
    clearTimeout(timer)
    clearInterval(heapCheck)
    // The end of the worker is not waited for: a thread that reads from a lost network drive cannot be ended.
    void worker.terminate()
  }
}

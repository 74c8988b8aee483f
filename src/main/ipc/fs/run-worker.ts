import { Worker } from 'node:worker_threads'

/**
 * Runs a worker until it ends, its time is up or nobody waits for it any more, and answers all that it has posted.
 * Fails when it did.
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
  const ended = new Promise((resolve, reject) => {
    worker.on('message', (message) => messages.push(message))
    worker.once('error', reject).once('exit', resolve)
  })
  try {
    await Promise.race([ended, timeIsUp.promise])
    return messages
  } finally {
    clearTimeout(timer)
    // Not waited for: a thread that reads from a lost network drive cannot be ended.
    void worker.terminate()
  }
}

/** Counts beside the page, which would stand still for a tenth of a second while the vocabulary loads. */
import type { WorkerAnswer, WorkerRequest } from '../watched-worker.ts'
import { estimateTokens } from './token-estimate.ts'

const running = new Map<number, AbortController>()

addEventListener('message', async ({ data }: MessageEvent<WorkerRequest<string>>) => {
  const { id } = data
  if ('isOver' in data) {
    running.get(id)?.abort()
    return
  }
  const abort = new AbortController()
  running.set(id, abort)
  try {
    const answer = await estimateTokens(data.request, abort.signal)
    postMessage({ id, answer, isLast: true } satisfies WorkerAnswer<number>)
  } catch (error) {
    // The vocabulary comes from the application, which may have gone. The window says so by itself.
    console.warn('[Tokens] A text could not be counted:', error)
    postMessage({ id, isLast: true } satisfies WorkerAnswer<number>)
  } finally {
    running.delete(id)
  }
})

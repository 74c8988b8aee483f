/** Counts tokens beside the page, which would stand still for a tenth of a second while the vocabulary loads. */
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
    // Only logged: the vocabulary is loaded from the application, and when that has gone, the window itself says so.
    console.warn('[Tokens] A text could not be counted:', error)
    postMessage({ id, isLast: true } satisfies WorkerAnswer<number>)
  } finally {
    running.delete(id)
  }
})

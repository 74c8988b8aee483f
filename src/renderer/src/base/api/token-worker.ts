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
  const answer = await estimateTokens(data.request, abort.signal)
  running.delete(id)
  postMessage({ id, answer, isLast: true } satisfies WorkerAnswer<number>)
})

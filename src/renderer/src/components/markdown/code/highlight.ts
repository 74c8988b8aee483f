import { createWatchedWorker } from '../../../base/watched-worker.ts'
import type { HighlightedPart, HighlightRequest } from './token-lines.ts'

/** Gives the colours part by part; nothing when the language is not known. */
export const highlight = createWatchedWorker<HighlightRequest, HighlightedPart>(
  () => new Worker(new URL('./highlight-worker.ts', import.meta.url), { type: 'module' }),
)

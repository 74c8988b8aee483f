import { createWatchedWorker } from '../../../base/watched-worker.ts'

/** The drawing as the renderer made it, to be cleaned before the page shows it; or why there is none. */
export type DrawnDiagram = { svg: string } | { error: string }

export const drawDiagram = createWatchedWorker<string, DrawnDiagram>(
  () => new Worker(new URL('./diagram-worker.ts', import.meta.url), { type: 'module' }),
)

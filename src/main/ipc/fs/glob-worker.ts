import { globSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'

export interface GlobTask {
  pattern: string
  cwd: string
}

const { pattern, cwd } = workerData as GlobTask
parentPort?.postMessage(globSync(pattern, { cwd }))

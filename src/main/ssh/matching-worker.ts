/** On a thread of its own: an expression may run for years. Answers for each list of lines where each of them matches. */
import { parentPort, workerData } from 'node:worker_threads'
import { createLineMatcher } from '../ipc/fs/match-lines.ts'

const findIn = createLineMatcher(workerData as string)
parentPort?.on('message', (lines: string[]) => parentPort?.postMessage(lines.map(findIn)))

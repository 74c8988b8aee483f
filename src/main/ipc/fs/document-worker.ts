/*
 * Extracts a Word document's plain text on a worker thread and posts it to the parent.
 */
import { parentPort, workerData } from 'node:worker_threads'
import mammoth from 'mammoth'

const { value } = await mammoth.extractRawText({ path: workerData.path })
parentPort?.postMessage(value)

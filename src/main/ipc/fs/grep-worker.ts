/**
 * Searches the files of a folder for lines that match an expression, on a thread of its own: whoever started
 * it can end it, even in the middle of an expression that would run for years. Everything is read
 * synchronously, which is twice as fast here. Each match is posted as it is found.
 */
import { closeSync, type Dirent, openSync, readdirSync, readSync } from 'node:fs'
import { basename, sep } from 'node:path'
import { parentPort, workerData } from 'node:worker_threads'
import type { GrepMatch } from '#shared/services/file-operations.ts'
import { createIncludeFilter, extensionOf } from './include-filter.ts'
import { BINARY_EXTENSIONS, IGNORE_DIRS, MAX_FILE_BYTES, takeExcerpt } from './searched-files.ts'

export interface GrepTask {
  /** The folder that the answer's paths start from. */
  root: string
  /** Searches this file alone. */
  file: string | undefined
  pattern: string
  include: string | undefined
  maxResults: number
}

/** "complete" comes last, unless the list was full while something was left to look at. */
export type GrepMessage = GrepMatch | 'complete'

/** Most source files arrive with this; of a large binary file no more is read. */
const FIRST_READ = 64 * 1024
const BINARY_SAMPLE = 512

const { root, file, pattern, include, maxResults } = workerData as GrepTask
const expression = new RegExp(pattern, 'i')
/** Where nothing can match a line feed or look past it, the whole text tells whether one of its lines matches. */
const staysInLine = !/[\n^$]|\\[^bdw\W]|\(\?<?!/.test(pattern)
const isIncluded = createIncludeFilter(include)
const bytes = Buffer.allocUnsafeSlow(MAX_FILE_BYTES + 1)
let found = 0

if (file ? searchFile(basename(file)) : searchFolder('')) post('complete')

function post(message: GrepMessage): void {
  parentPort?.postMessage(message)
}

/**
 * False when the list was full while something was left to look at. Paths start from the root and are only joined to
 * it: to take each apart again costs as much as to read its file.
 */
function searchFolder(folder: string): boolean {
  for (const entry of listFolder(root + sep + folder)) {
    if (found === maxResults) return false
    const name = folder ? folder + sep + entry.name : entry.name
    if (entry.isDirectory()) {
      const isSkipped = entry.name.startsWith('.') || IGNORE_DIRS.has(entry.name)
      if (!isSkipped && !searchFolder(name)) return false
    } else if (entry.isFile() && !searchFile(name)) return false
  }
  return true
}

function searchFile(name: string): boolean {
  const text = isIncluded(name) ? readText(root + sep + name) : ''
  if (!text || (staysInLine && !expression.test(text))) return true
  for (const [index, line] of text.split('\n').entries()) {
    if (found === maxResults) return false
    if (!matches(line)) continue
    found++
    post({ file: name, line: index + 1, text: takeExcerpt(line) })
  }
  return true
}

/** Editors show neither the mark before a text nor the return before a line feed, and nobody thinks of them in "^a$". */
function matches(line: string): boolean {
  if (expression.test(line)) return true
  const shown = line.slice(line.startsWith('\ufeff') ? 1 : 0, line.endsWith('\r') ? -1 : undefined)
  return shown.length < line.length && expression.test(shown)
}

/** What cannot be read is passed over: a search goes on past a folder that belongs to somebody else. */
function listFolder(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return []
  }
}

/** Nothing for a file that is empty, too large, binary or unreadable. */
function readText(path: string): string {
  if (BINARY_EXTENSIONS.has(extensionOf(path))) return ''
  let descriptor: number | undefined
  try {
    descriptor = openSync(path, 'r')
    let length = readSync(descriptor, bytes, 0, FIRST_READ, null)
    if (bytes.subarray(0, Math.min(length, BINARY_SAMPLE)).includes(0)) return ''
    if (length === FIRST_READ) length += readSync(descriptor, bytes, length, bytes.length - length, null)
    return length > MAX_FILE_BYTES ? '' : bytes.toString('utf8', 0, length)
  } catch {
    return ''
  } finally {
    if (descriptor !== undefined) closeSync(descriptor)
  }
}

/**
 * Searches the files of a folder for lines that match an expression, on a thread of its own: whoever started
 * it can end it, even in the middle of an expression that would run for years. Each match is posted as it is found.
 */
import { closeSync, constants, openSync, readSync } from 'node:fs'
import { sep } from 'node:path'
import { parentPort, workerData } from 'node:worker_threads'
import { DOCUMENTS } from '#shared/no-texts.ts'
import { readPathList } from '#shared/path-pattern.ts'
import type { GrepMatch, GrepRest } from '#shared/services/file-operations.ts'
import { createLineMatcher } from './match-lines.ts'
import { readOldText } from './old-encoding.ts'
import { BINARY_EXTENSIONS, COUNTING_MS, extensionOf, MAX_FILE_BYTES, takeExcerpt } from './searched-files.ts'
import { walkFolder } from './walk-folder.ts'

export interface GrepTask {
  /** The folder that the answer's paths start from. */
  root: string
  /** Searches this file alone. */
  file: string | undefined
  expression: string
  include: string
  closed: string[]
  maxResults: number
}

/** `GrepRest` comes last. */
export type GrepMessage = GrepMatch | GrepRest

/** Most source files fit into the first read. Of a large binary file no more is read. */
const FIRST_READ = 64 * 1024
const BINARY_SAMPLE = 512
/**
 * Some special files pass for ordinary ones, such as the system's log. Reading them would wait for what is written next, and
 * nothing ends a thread that waits there.
 */
const WITHOUT_WAITING = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)

const { root, file, expression: source, include, closed, maxResults } = workerData as GrepTask
const expression = new RegExp(source, 'i')
const findIn = createLineMatcher(source)
/**
 * Whether the expression can neither match a line feed nor look past one. If so, testing the whole text tells whether any of
 * its lines matches.
 */
const staysInLine = !/[\n^$]|\\[^bdw\W]|\(\?<?!/.test(source)
const filter = readPathList(include)
const bytes = Buffer.allocUnsafeSlow(MAX_FILE_BYTES + 1)
let found = 0
let countingEnds = Number.POSITIVE_INFINITY
const rest: GrepRest = { timedOut: false, notSearched: [], documents: [], tooLarge: [], more: [] }

if (file !== undefined) searchFile(file)
else {
  rest.notSearched = walkFolder(
    root,
    filter,
    (path, entry) => {
      rest.timedOut = performance.now() >= countingEnds
      if (entry.isFile() && !rest.timedOut) searchFile(path)
      return !rest.timedOut
    },
    closed,
  )
}
post(rest)

function post(message: GrepMessage): void {
  parentPort?.postMessage(message)
}

function searchFile(name: string): void {
  const text = filter.accepts(name) ? readText(name) : ''
  if (!text || (staysInLine && !expression.test(text))) return
  let lines = 0
  // A line feed at the end of the text begins no further line.
  for (const [index, line] of text.replace(/\n$/, '').split('\n').entries()) {
    const place = findIn(line)
    if (place < 0) continue
    if (found < maxResults) {
      found++
      post({ file: name, line: index + 1, text: takeExcerpt(line, place) })
    } else lines++
  }
  if (found === maxResults) countingEnds = Math.min(countingEnds, performance.now() + COUNTING_MS)
  if (lines) rest.more.push({ file: name, lines })
}

/** Nothing for a file that is empty, too large, binary or unreadable. */
function readText(name: string): string {
  const extension = extensionOf(name)
  if (BINARY_EXTENSIONS.has(extension)) {
    if (DOCUMENTS.includes(extension)) rest.documents.push(name)
    return ''
  }
  let descriptor: number | undefined
  try {
    descriptor = openSync(root + sep + name, WITHOUT_WAITING)
    let length = readSync(descriptor, bytes, 0, FIRST_READ, null)
    if (bytes.subarray(0, Math.min(length, BINARY_SAMPLE)).includes(0)) return ''
    if (length === FIRST_READ) length += readSync(descriptor, bytes, length, bytes.length - length, null)
    if (length <= MAX_FILE_BYTES) return readOldText(bytes.subarray(0, length)).text
    rest.tooLarge.push(name)
    return ''
  } catch {
    return ''
  } finally {
    if (descriptor !== undefined) closeSync(descriptor)
  }
}

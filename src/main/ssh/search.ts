/** Searches run on the server: only what they find comes over the line. They answer what those of this machine do. */
import { posix } from 'node:path'
import type { Failed } from '#shared/answers.ts'
import { type PathFilter, readPathList, readPathPattern, splitPathPattern } from '#shared/path-pattern.ts'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { GlobAnswer, GrepAnswer, GrepMatch, GrepRest } from '#shared/services/file-operations.ts'
import {
  BINARY_EXTENSIONS,
  COUNTING_MS,
  checkSearch,
  IGNORE_DIRS,
  isPassedOver,
  MAX_FILE_BYTES,
  MAX_RESULTS,
  takeExcerpt,
  VERSION_CONTROL,
} from '../ipc/fs/searched-files.ts'
import { unlessMissing } from '../unless-missing.ts'
import { runScript } from './run-script.ts'
import type { Server } from './server.ts'
import { findSystem } from './system.ts'

const LIMIT_MS = 30_000
/** A list of every file of a large disk is nothing that anybody could use. */
const MOST_FILES = 200_000
/** In letters, however few names they are. */
const MOST_FOUND = 50_000_000

interface GlobRequest {
  pattern: string
  path?: string | undefined
}

export async function globFiles(
  server: Server,
  { pattern, path = '.' }: GlobRequest,
  signal: AbortSignal,
): Promise<GlobAnswer> {
  const { folder, rest } = splitPathPattern(pattern)
  const root = posix.resolve('/', await (await server.disk()).find(path), folder)
  const name = rest.replace(/\/+$/, '')
  const filter = readPathPattern(name)
  const found: GlobAnswer = { paths: [], notSearched: [] }
  const search = await searchFor(server, root, {
    script: `find . ${[
      name.includes('**') ? '' : `-maxdepth ${name.split('/').length}`,
      `${passOver(filter, '\\0')} -o`,
      name === rest ? '' : '-type d',
      '-print0',
    ].join(' ')}`,
    separator: '\0',
    signal,
    take(entry) {
      const isPassedOver = entry.startsWith(PASSED_OVER)
      const relative = entry.slice(isPassedOver ? 3 : 2)
      if (isPassedOver && isMissed(relative, filter)) found.notSearched.push(posix.join(folder, relative))
      if (relative && filter.accepts(relative)) found.paths.push(posix.join(folder, relative))
      return found.paths.length < MOST_FILES
    },
  })
  if (search === 'complete') return { ...found, paths: found.paths.sort() }
  throw new Error('The search took too long or found too much. Name a smaller folder or a narrower pattern.')
}

interface GrepRequest extends GlobRequest {
  include?: string | undefined
}

export async function grepFiles(
  server: Server,
  { pattern, path = '.', include = '' }: GrepRequest,
  signal: AbortSignal,
): Promise<GrepAnswer | Failed> {
  const started = performance.now()
  const disk = await server.disk()
  const target = await disk.realpath(await disk.find(path)).catch(unlessMissing)
  const found = target === null ? null : await disk.stat(target).catch(unlessMissing)
  if (!target || (!found?.isFile() && !found?.isDirectory())) {
    return { error: `Search path does not exist: ${path}` }
  }
  const checked = checkSearch(pattern, include)
  if (checked.error !== undefined) return checked

  const expression = new RegExp(checked.expression, 'i')
  const filter = readPathList(include)
  const { hasPerlGrep } = await findSystem(server)
  const [root, files] = found.isFile()
    ? [posix.dirname(target), `printf '%s\\0' ${quoteForShell(`./${posix.basename(target)}`)}`]
    : [target, listTexts(filter)]
  const options = hasPerlGrep
    ? `-P -e ${quoteForShell(toPerl(checked.expression))}`
    : `-E -e ${quoteForShell(toExtended(checked.expression))}`

  const results: GrepMatch[] = []
  const rest: GrepRest = { notSearched: [], tooLarge: [], more: [] }
  let countingEnds = Number.POSITIVE_INFINITY
  const search = await searchFor(server, root, {
    script: `${files} | xargs -0 grep -HnIis ${options} /dev/null | cut -b 1-${LONGEST_LINE}`,
    separator: '\n',
    signal,
    take(row) {
      if (row.startsWith(PASSED_OVER) && isMissed(row.slice(3), filter)) rest.notSearched.push(row.slice(3))
      if (row.startsWith(TOO_LARGE) && filter.accepts(row.slice(3))) rest.tooLarge.push(row.slice(3))
      const [, file, line, text = ''] = row.match(/^\.\/(.*?):(\d+):(.*)$/s) ?? []
      if (!file || !filter.accepts(file) || !(hasPerlGrep || expression.test(text))) return true
      if (results.length < MAX_RESULTS) {
        results.push({ file, line: Number(line), text: takeExcerpt(text) })
        if (results.length === MAX_RESULTS) countingEnds = performance.now() + COUNTING_MS
        return true
      }
      const last = rest.more.at(-1)
      if (last?.file === file) last.lines++
      else rest.more.push({ file, lines: 1 })
      return performance.now() < countingEnds
    },
  })
  return {
    results: results.sort((one, other) => compareInTree(one.file, other.file)),
    truncated: results.length === MAX_RESULTS,
    timedOut: search === 'timed out',
    searchTime: Math.round(performance.now() - started),
    ...rest,
  }
}

/** Each folder with all that lies in it, as a search on this machine goes through them. */
function compareInTree(one: string, other: string): number {
  const [first, second] = [one, other].map((path) => path.replaceAll('/', '\0'))
  return first === second ? 0 : (first ?? '') < (second ?? '') ? -1 : 1
}

/** Some files have all their text in one line, of which no more than its beginning is shown. */
const LONGEST_LINE = 20_000

/** What is left out is told beside what is found, with one of these signs before it. */
const PASSED_OVER = '!./'
const TOO_LARGE = '+./'

/** For `find`: tells the folders that no search looks into, and leaves them. */
function passOver(filter: PathFilter, end: string): string {
  const folders = [...IGNORE_DIRS].filter((name) => isPassedOver(name, filter))
  return `-type d \\( ${anyOf('-name', folders)} \\) -prune ${tell(PASSED_OVER, end)}`
}

const isMissed = (folder: string, filter: PathFilter) =>
  !VERSION_CONTROL.has(posix.basename(folder)) && filter.mayHold(folder)

function listTexts(filter: PathFilter): string {
  const blocks = MAX_FILE_BYTES / 512 + 1
  const binary = anyOf(
    '-iname',
    [...BINARY_EXTENSIONS].map((extension) => `*${extension}`),
  )
  return `find . ${passOver(filter, '\\n')} -o -type f ! \\( ${binary} \\) \\( -size -${blocks} -print0 -o ${tell(TOO_LARGE, '\\n')} \\)`
}

const anyOf = (test: string, names: string[]) =>
  names.map((name) => `${test} ${quoteForShell(name)}`).join(' -o ')

/** Past whatever reads the names that were found. */
const tell = (sign: string, end: string) =>
  `-exec sh -c 'for path; do printf "%s${end}" "${sign.slice(0, 1)}$path" >&3; done' sh {} +`

const toPerl = (pattern: string) =>
  pattern.replace(/\\.(?:[\da-f]{4})?/gi, (token) =>
    /^\\u[\da-f]{4}$/.test(token) ? `\\x{${token.slice(2)}}` : token,
  )

const CLASSES: Record<string, string> = { d: '0-9', w: '[:alnum:]_', s: '[:space:]' }

/**
 * For servers whose `grep` knows no more. What cannot be said in this form finds every line, and each is looked at again
 * here.
 */
function toExtended(pattern: string): string {
  if (/\(\?(?!:)|\\(?![dws]|\W)/.test(pattern)) return ''
  let isInClass = false
  return pattern.replace(
    /\\(.)|\(\?:|([*+?}])\?|\[\^?\]?|\]/gs,
    (token, escaped?: string, repeated?: string) => {
      if (repeated) return isInClass ? token : repeated
      if (escaped) {
        const letters = CLASSES[escaped]
        return letters ? (isInClass ? letters : `[${letters}]`) : token
      }
      if (token === '(?:') return isInClass ? token : '('
      isInClass = token !== ']'
      return token
    },
  )
}

interface Search {
  script: string
  separator: string
  signal: AbortSignal
  /** Answers whether the search goes on. */
  take(found: string): boolean
}

/** Runs the script in a folder and takes each thing that it finds, until that is enough or the time is over. */
async function searchFor(
  server: Server,
  folder: string,
  { script, separator, signal, take }: Search,
): Promise<'complete' | 'enough' | 'timed out'> {
  const enough = new AbortController()
  const limit = AbortSignal.timeout(LIMIT_MS)
  let waiting = ''
  let length = 0
  try {
    await runScript(server, `cd ${quoteForShell(folder)} 2>/dev/null && { ${script}; } 3>&1 2>/dev/null; :`, {
      signal: AbortSignal.any([signal, enough.signal, limit]),
      onOutput(text) {
        length += text.length
        if (length > MOST_FOUND) enough.abort()
        waiting += text
        if (!text.includes(separator)) return
        const parts = waiting.split(separator)
        waiting = parts.pop() ?? ''
        for (const part of parts) {
          if (!enough.signal.aborted && !take(part)) enough.abort()
        }
      },
    })
    return 'complete'
  } catch (error) {
    signal.throwIfAborted()
    if (enough.signal.aborted) return 'enough'
    if (limit.aborted) return 'timed out'
    throw error
  }
}

/** Searches run on the server: only what they find comes over the line. They answer what those of this machine do. */
import { posix } from 'node:path'
import type { Failed } from '#shared/answers.ts'
import { type PathFilter, readPathList, readPathPattern, splitPathPattern } from '#shared/path-pattern.ts'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { GlobAnswer, GrepAnswer } from '#shared/services/file-operations.ts'
import { unlessAborted } from '#shared/unless-aborted.ts'
import { readOldText } from '../ipc/fs/old-encoding.ts'
import {
  BINARY_EXTENSIONS,
  checkSearch,
  FOUND_TOO_MUCH,
  IGNORE_DIRS,
  isPassedOver,
  MAX_FILE_BYTES,
  MAX_PATHS,
  MAX_RESULTS,
  VERSION_CONTROL,
} from '../ipc/fs/searched-files.ts'
import { FoundLines } from './found-lines.ts'
import { lookAt } from './look-at.ts'
import { quoteExpression } from './quote-expression.ts'
import { runScript } from './run-script.ts'
import type { Server } from './server.ts'
import { widenExpression } from './widen-expression.ts'

const LIMIT_MS = 30_000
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
): Promise<GlobAnswer | Failed> {
  const { folder, rest } = splitPathPattern(pattern)
  const disk = await server.disk()
  const searched = posix.resolve('/', await disk.find(path))
  const { found: place } = await lookAt(disk, searched)
  if (!place?.isDirectory()) return { error: `There is no such folder: ${searched}` }
  const root = posix.resolve(searched, folder)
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
    take(bytes) {
      const isPassedOver = bytes.startsWith(PASSED_OVER)
      // A server may print anything.
      if (!isPassedOver && !bytes.startsWith('./')) return true
      const relative = toText(bytes.slice(isPassedOver ? 3 : 2))
      if (isPassedOver && isMissed(relative, filter)) found.notSearched.push(posix.join(folder, relative))
      if (relative && filter.accepts(relative)) found.paths.push(posix.join(folder, relative))
      return found.paths.length < MAX_PATHS
    },
  })
  if (search !== 'complete') throw new Error(FOUND_TOO_MUCH)
  // A folder that may not be read is told twice.
  return { paths: [...new Set(found.paths)].sort(), notSearched: inOrder(found.notSearched) }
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
  const { real, found } = await lookAt(disk, await disk.find(path))
  if (!found?.isFile() && !found?.isDirectory()) return { error: `Search path does not exist: ${path}` }
  const checked = checkSearch(pattern, include)
  if (checked.error !== undefined) return checked

  const filter = readPathList(include)
  const isFile = found.isFile()
  const [root, start] = isFile ? [posix.dirname(real), `./${posix.basename(real)}`] : [real, '.']
  const lines = new FoundLines(checked.expression, isFile)
  const rest = { notSearched: [] as string[], tooLarge: [] as string[] }
  try {
    const search = await searchFor(server, root, {
      script: `${IN_ORDER}
        ${listTexts(start, filter)} | tr / '\\001' | $sorted | tr '\\001' / |
        xargs -0 grep -HnIis $null -E -e ${quoteExpression(widenExpression(checked.expression))} /dev/null | cut -b 1-${LONGEST_LINE}`,
      separator: '\n',
      signal,
      take(bytes) {
        const toldBehind = (sign: string) => (bytes.startsWith(sign) ? toText(bytes.slice(sign.length)) : '')
        const folder = toldBehind(PASSED_OVER)
        const largeFile = toldBehind(TOO_LARGE)
        if (folder && isMissed(folder, filter)) rest.notSearched.push(folder)
        if (largeFile && filter.accepts(largeFile)) rest.tooLarge.push(largeFile)
        // A server may print millions of other rows, and each of these looks takes its time.
        if (!bytes.startsWith('./')) return !lines.isEnough
        const [, file, line, text = ''] =
          bytes.match(/^\.\/([^\0]*)\0(\d+):(.*)$/s) ?? bytes.match(/^\.\/(.*?):(\d+):(.*)$/s) ?? []
        const name = file && toText(file)
        const isCut = bytes.length >= LONGEST_LINE
        if (name && filter.accepts(name)) {
          lines.look({ file: name, line: Number(line), text: readLine(text), isCut })
        }
        return !lines.isEnough
      },
    })
    const isLookedAt = await unlessAborted(
      lines.whenLookedAt(LIMIT_MS - (performance.now() - started)),
      signal,
    )
    signal.throwIfAborted()
    const truncated = lines.results.length === MAX_RESULTS
    return {
      results: lines.results,
      truncated,
      // Also when too much came that did not fit in the end.
      timedOut: !isLookedAt || search === 'timed out' || (search === 'enough' && !truncated),
      searchTime: Math.round(performance.now() - started),
      ...rest,
      notSearched: inOrder(rest.notSearched),
      more: lines.more,
    }
  } finally {
    lines.end()
  }
}

/** As a search on this machine goes through them: each folder with all that lies in it. Some programs cannot do that. */
const IN_ORDER = `
  sorted=cat; sort -z </dev/null && sorted='sort -z'
  null=; grep --null x /dev/null; [ $? = 1 ] && null=--null`

/** Some files have all their text in one line, of which no more than its beginning is shown. */
const LONGEST_LINE = 20_000

/** What is left out is told beside what is found, with one of these signs before it. */
const PASSED_OVER = '!./'
const TOO_LARGE = '+./'

/** For `find`: tells the folders that no search looks into, and leaves them; and those that this user may not read. */
function passOver(filter: PathFilter, end: string): string {
  const folders = [...IGNORE_DIRS].filter((name) => isPassedOver(name, filter))
  const closed = tell(PASSED_OVER, end, '[ -r "$path" ] ||')
  return `-type d \\( ${anyOf('-name', folders)} \\) -prune ${tell(PASSED_OVER, end)} -o -type d ! ${closed}`
}

/** Each folder before all that lies behind it. */
const inOrder = (folders: string[]) =>
  folders
    .map((path) => path.replaceAll('/', '\0'))
    .sort()
    .map((path) => path.replaceAll('\0', '/'))

const toText = (bytes: string) => Buffer.from(bytes, 'latin1').toString()

/** It may be from before Unicode, and a long one ends within a sign, which is left out. */
function readLine(bytes: string): string {
  const line = Buffer.from(bytes, 'latin1')
  const text = new TextDecoder('utf-8', { ignoreBOM: true }).decode(line, { stream: true })
  return text.includes('\ufffd') ? readOldText(line).text : text
}

const isMissed = (folder: string, filter: PathFilter) =>
  !VERSION_CONTROL.has(posix.basename(folder)) && filter.mayHold(folder)

function listTexts(start: string, filter: PathFilter): string {
  const blocks = MAX_FILE_BYTES / 512 + 1
  const binary = anyOf(
    '-iname',
    [...BINARY_EXTENSIONS].map((extension) => `*${extension}`),
  )
  return `find ${quoteForShell(start)} ${passOver(filter, '\\n')} -o -type f ! \\( ${binary} \\) \\( -size -${blocks} -print0 -o ${tell(TOO_LARGE, '\\n')} \\)`
}

const anyOf = (test: string, names: string[]) =>
  names.map((name) => `${test} ${quoteForShell(name)}`).join(' -o ')

/** Past whatever reads the names that were found. */
const tell = (sign: string, end: string, unless = '') =>
  `-exec sh -c 'for path; do ${unless} printf "%s${end}" "${sign.slice(0, 1)}$path" >&3; done' sh {} +`

interface Search {
  script: string
  separator: string
  signal: AbortSignal
  /** Gets a letter for each byte. Answers whether the search goes on. */
  take(bytes: string): boolean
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
    await runScript(
      server,
      `export LC_ALL=C; cd ${quoteForShell(folder)} 2>/dev/null && { ${script}; } 3>&1 2>/dev/null; :`,
      {
        signal: AbortSignal.any([signal, enough.signal, limit]),
        onOutput(text) {
          length += text.length
          if (length > MOST_FOUND) return enough.abort()
          const end = text.lastIndexOf(separator)
          if (end < 0) {
            waiting += text
            return
          }
          const whole = waiting + text.slice(0, end)
          waiting = text.slice(end + 1)
          // All that is told names a path. A server may print a million rows of something else in a moment.
          if (!whole.includes('./')) return
          for (const part of whole.split(separator)) {
            if (!enough.signal.aborted && !take(part)) enough.abort()
          }
        },
      },
    )
    return 'complete'
  } catch (error) {
    signal.throwIfAborted()
    if (enough.signal.aborted) return 'enough'
    if (limit.aborted) return 'timed out'
    throw error
  }
}

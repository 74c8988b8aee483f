/** Searches run on the server: only what they find comes over the line. They answer what those of this machine do. */
import { posix } from 'node:path'
import type { Failed } from '#shared/answers.ts'
import { DOCUMENTS } from '#shared/no-texts.ts'
import { type PathFilter, readPathList, readPathPattern, splitPathPattern } from '#shared/path-pattern.ts'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { GlobAnswer, GrepAnswer, GrepMatch, GrepRest } from '#shared/services/file-operations.ts'
import { readOldText } from '../ipc/fs/old-encoding.ts'
import {
  BINARY_EXTENSIONS,
  COUNTING_MS,
  checkSearch,
  FOUND_TOO_MUCH,
  IGNORE_DIRS,
  isPassedOver,
  MAX_FILE_BYTES,
  MAX_PATHS,
  MAX_RESULTS,
  noFolder,
  takeExcerpt,
  VERSION_CONTROL,
} from '../ipc/fs/searched-files.ts'
import { createFinder, toExtended, toPerl } from './grep-expression.ts'
import { lookAt } from './look-at.ts'
import { runScript } from './run-script.ts'
import type { Server } from './server.ts'
import { expectSharedFolders } from './shared-folders.ts'
import { findSystem } from './system.ts'

const LIMIT_MS = 30_000
/** Letters that are read of one search, however few names they hold. */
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
  if (!place?.isDirectory()) return noFolder(`There is no such folder: ${searched}`)
  const root = posix.resolve(searched, folder)
  const name = rest.replace(/\/+$/, '')
  const filter = readPathPattern(name)
  const found: GlobAnswer = { paths: [], notSearched: [] }
  const enough = new AbortController()
  const search = await searchFor(server, root, {
    script: `find . ${[
      name.includes('**') ? '' : `-maxdepth ${name.split('/').length}`,
      `${passOver(filter, '\\0')} -o`,
      name === rest ? '' : '-type d',
      '-print0',
    ].join(' ')}`,
    separator: '\0',
    signal,
    enough,
    take(names) {
      for (const bytes of names) {
        const isPassedOver = bytes.startsWith(PASSED_OVER)
        // A server may print other things than found names.
        if (!isPassedOver && !bytes.startsWith('./')) continue
        const relative = toText(bytes.slice(isPassedOver ? 3 : 2))
        if (isPassedOver && isMissed(relative, filter)) found.notSearched.push(posix.join(folder, relative))
        if (relative && filter.accepts(relative)) found.paths.push(posix.join(folder, relative))
      }
      if (found.paths.length >= MAX_PATHS) enough.abort()
    },
  })
  if (search !== 'complete') throw new Error(FOUND_TOO_MUCH)
  // A folder that may not be read comes twice: as passed over, and as found.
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
  if (!found?.isFile() && !found?.isDirectory()) return noFolder(`Search path does not exist: ${path}`)
  const checked = checkSearch(pattern, include)
  if (checked.error !== undefined) return checked

  const filter = readPathList(include)
  const isFile = found.isFile()
  const [root, start] = isFile ? [posix.dirname(real), `./${posix.basename(real)}`] : [real, '.']
  const { hasPerlGrep } = await findSystem(server)
  const expression = hasPerlGrep ? toPerl(checked.expression) : toExtended(checked.expression)
  const findPlaces = createFinder(checked.expression)
  const answer: Omit<GrepRest, 'timedOut'> & { results: GrepMatch[] } = {
    results: [],
    notSearched: [],
    documents: [],
    tooLarge: [],
    more: [],
  }
  const enough = new AbortController()

  const readRow = (bytes: string) => {
    const toldBehind = (sign: string) => (bytes.startsWith(sign) ? toText(bytes.slice(sign.length)) : '')
    const folder = toldBehind(PASSED_OVER)
    const document = toldBehind(DOCUMENT)
    const largeFile = toldBehind(TOO_LARGE)
    if (folder && isMissed(folder, filter)) answer.notSearched.push(folder)
    if (document && filter.accepts(document)) answer.documents.push(document)
    if (largeFile && filter.accepts(largeFile)) answer.tooLarge.push(largeFile)
    // Other rows are dropped before the expressions below, which take their time: a server may print millions of them.
    if (!bytes.startsWith('./')) return []
    const [, name, line, text = ''] =
      bytes.match(/^\.\/([^\0]*)\0(\d+):(.*)$/s) ?? bytes.match(/^\.\/(.*?):(\d+):(.*)$/s) ?? []
    const file = name && toText(name)
    if (!file || !filter.accepts(file)) return []
    return { file, line: Number(line), text: readLine(text), isCut: bytes.length >= LONGEST_LINE }
  }
  const add = ({ file, line, text }: GrepMatch, place: number) => {
    const last = answer.more.at(-1)
    if (answer.results.length < MAX_RESULTS) {
      answer.results.push({ file, line, text: takeExcerpt(text, place) })
      if (answer.results.length === MAX_RESULTS) setTimeout(() => enough.abort(), COUNTING_MS).unref()
    } else if (last?.file === file) last.lines++
    else answer.more.push({ file, lines: 1 })
  }

  const search = await searchFor(server, root, {
    // `grep` gets a part of the files at a time, whose rows come as soon as it was searched.
    // Servers from before 2019 may lack C.UTF-8.
    script: `null=; grep --null x /dev/null; [ $? = 1 ] && null=--null
      letters=C.UTF-8; [ "$(LC_ALL=$letters locale charmap)" = UTF-8 ] || letters=en_US.UTF-8
      ${listTexts(start, filter)} | ${languageOf(expression)} xargs -0 sh -c \
        'grep -HnIis '$null' ${hasPerlGrep ? '-P' : '-E'} -e "$0" "$@" /dev/null | cut -b 1-${LONGEST_LINE}' ${quoteForShell(expression)}`,
    separator: '\n',
    signal,
    enough,
    take(rows) {
      const lines = rows.flatMap(readRow)
      const places = findPlaces(lines.map(({ text }) => text))
      for (const [index, line] of lines.entries()) {
        const place = places?.[index] ?? -1
        // The end of a cut line cannot be checked here, so such a line counts. With an empty expression every line has come,
        // and none counts unchecked.
        if (hasPerlGrep || place >= 0 || (line.isCut && expression)) add(line, place)
      }
      if (!hasPerlGrep && !places) enough.abort()
    },
  })
  const truncated = answer.results.length === MAX_RESULTS
  return {
    results: inOrder(answer.results, ({ file }) => file).map((found) =>
      isFile ? { ...found, file: '' } : found,
    ),
    truncated,
    // Also true when the search was ended early: in the midst of counting, or because of too many rows that did not match.
    timedOut: search !== 'complete',
    searchTime: Math.round(performance.now() - started),
    notSearched: inOrder(answer.notSearched),
    documents: answer.documents,
    tooLarge: inOrder(answer.tooLarge),
    more: inOrder(answer.more, ({ file }) => file),
    onlyUtf8: FOREIGN_LETTER.test(expression),
  }
}

const FOREIGN_LETTER = /[^\0-\x7f]|\\x/

/**
 * In UTF-8, `grep` takes a whole file for binary because of one broken byte. So it compares bytes, unless the expression has
 * letters beyond English or stands for any single letter.
 */
const languageOf = (expression: string) =>
  FOREIGN_LETTER.test(expression) || /(?:\\[DSW]|\[\^[^\]]*\]|(?<!\\)\.)(?![*+])/.test(expression)
    ? 'LC_ALL=$letters'
    : ''

/** Some files have all their text in one line, of which no more than its beginning is shown. */
const LONGEST_LINE = 20_000

/** The script also names what it leaves out, with one of these signs before the path. */
const PASSED_OVER = '!./'
const TOO_LARGE = '+./'
const DOCUMENT = '=./'

/**
 * Arguments for `find`: names the folders that no search looks into, and skips them; also names those that this user may not
 * read.
 */
function passOver(filter: PathFilter, end: string): string {
  const folders = [...IGNORE_DIRS].filter((name) => isPassedOver(name, filter))
  const closed = tell(PASSED_OVER, end, '[ -r "$path" ] ||')
  return `-type d \\( ${anyOf('-name', folders)} \\) -prune ${tell(PASSED_OVER, end)} -o -type d ! ${closed}`
}

/** Sorts what was found as a search on this machine does: each folder with all that lies in it. */
function inOrder<Found>(found: Found[], pathOf = (one: Found) => String(one)): Found[] {
  const placeOf = (one: Found) => pathOf(one).replaceAll('/', '\0')
  return found.sort((one, other) => {
    const [place, otherPlace] = [placeOf(one), placeOf(other)]
    return place < otherPlace ? -1 : Number(place > otherPlace)
  })
}

const toText = (bytes: string) => Buffer.from(bytes, 'latin1').toString()

/** A line may be from before Unicode. A long one may be cut within a letter, which is left out. */
function readLine(bytes: string): string {
  const line = Buffer.from(bytes, 'latin1')
  const text = new TextDecoder('utf-8', { ignoreBOM: true }).decode(line, { stream: true })
  return text.includes('\ufffd') ? readOldText(line).text : text
}

const isMissed = (folder: string, filter: PathFilter) =>
  !VERSION_CONTROL.has(posix.basename(folder)) && filter.mayHold(folder)

function listTexts(start: string, filter: PathFilter): string {
  const blocks = MAX_FILE_BYTES / 512 + 1
  const endsWith = (extensions: Iterable<string>) =>
    anyOf(
      '-iname',
      [...extensions].map((extension) => `*${extension}`),
    )
  return `find ${quoteForShell(start)} ${[
    passOver(filter, '\\n'),
    `-type f \\( ${endsWith(DOCUMENTS)} \\) ${TELL_DOCUMENTS}`,
    `-type f ! \\( ${endsWith(BINARY_EXTENSIONS)} \\) \\( -size -${blocks} -print0 -o ${tell(TOO_LARGE, '\\n')} \\)`,
  ].join(' -o ')}`
}

const anyOf = (test: string, names: string[]) =>
  names.map((name) => `${test} ${quoteForShell(name)}`).join(' -o ')

/** Arguments for `find`: prints each path with its sign to descriptor 3, past the program that reads the found names. */
const tell = (sign: string, end: string, unless = '') =>
  `-exec sh -c 'for path; do ${unless} printf "%s${end}" "${sign.slice(0, 1)}$path" >&3; done' sh {} +`

/**
 * Prints many paths with one `printf`: there may be a hundred thousand documents, for which `tell` would take ten seconds.
 */
const TELL_DOCUMENTS = `-exec sh -c 'printf "${DOCUMENT.slice(0, 1)}%s\\n" "$@" >&3' sh {} +`

interface Search {
  script: string
  separator: string
  signal: AbortSignal
  /** Aborted to end the search with what was found until then. */
  enough: AbortController
  /** Gets some of the found names or rows at a time, with a letter for each byte. */
  take(found: string[]): void
}

/** Runs the script in a folder and takes each thing that it finds, until that is enough or the time is over. */
async function searchFor(
  server: Server,
  folder: string,
  { script, separator, signal, enough, take }: Search,
): Promise<'complete' | 'enough' | 'timed out'> {
  await expectSharedFolders(server, signal)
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
          // Each row that counts names a path. A server may print a million rows of something else in a moment.
          if (!whole.includes('./')) return
          if (!enough.signal.aborted) take(whole.split(separator))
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

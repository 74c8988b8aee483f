/** Searches run on the server: only what they find comes over the line. They answer what those of this machine do. */
import { posix } from 'node:path'
import type { Failed } from '#shared/answers.ts'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { GrepAnswer, GrepMatch } from '#shared/services/file-operations.ts'
import { createIncludeFilter } from '../ipc/fs/include-filter.ts'
import {
  BINARY_EXTENSIONS,
  IGNORE_DIRS,
  MAX_FILE_BYTES,
  MAX_RESULTS,
  takeExcerpt,
} from '../ipc/fs/searched-files.ts'
import { unlessMissing } from '../unless-missing.ts'
import { runScript } from './run-script.ts'
import type { Server } from './server.ts'
import { findSystem } from './system.ts'

const LIMIT_MS = 30_000
/** A list of every file of a large disk is nothing that anybody could use. */
const MOST_FILES = 200_000

interface GlobRequest {
  pattern: string
  path?: string | undefined
}

export async function globFiles(
  server: Server,
  { pattern, path = '.' }: GlobRequest,
  signal: AbortSignal,
): Promise<string[]> {
  const { prefix, rest } = splitPattern(pattern)
  const folder = posix.resolve('/', await (await server.disk()).find(path), prefix)
  const paths: string[] = []
  const search = await searchFor(server, findByName(folder, rest), signal, '\0', (name) => {
    // The folder itself belongs to "**".
    if (name === '.' ? /^\*\*\/?$/.test(rest) : posix.matchesGlob(name.slice(2), rest.replace(/\/$/, ''))) {
      paths.push(posix.join(prefix, name))
    }
    return paths.length < MOST_FILES
  })
  if (search === 'complete') return paths.sort()
  throw new Error('The search took too long or found too much. Name a smaller folder or a narrower pattern.')
}

/** A search begins where the first "*" or its like stands. */
function splitPattern(pattern: string): { prefix: string; rest: string } {
  const [, prefix = '', rest = ''] = posix.normalize(pattern).match(/^((?:[^/*?[\]{}()!+@]*\/)*)(.+)$/s) ?? []
  return { prefix, rest }
}

function findByName(folder: string, rest: string): string {
  const conditions = [
    rest.includes('**') ? '' : `-maxdepth ${rest.replace(/\/$/, '').split('/').length}`,
    // Only a pattern that names them finds them.
    /(?:^|[/{,(|])\./.test(rest) ? '' : "-name '.?*' -prune -o",
    rest.endsWith('/') ? '-type d' : '',
  ]
  return `cd ${quoteForShell(folder)} 2>/dev/null && find . ${conditions.join(' ')} -print0 2>/dev/null; :`
}

interface GrepRequest extends GlobRequest {
  include?: string | undefined
}

export async function grepFiles(
  server: Server,
  { pattern, path = '.', include }: GrepRequest,
  signal: AbortSignal,
): Promise<GrepAnswer | Failed> {
  const started = performance.now()
  let expression: RegExp
  try {
    expression = new RegExp(pattern, 'i')
  } catch (error) {
    return { error: `Invalid regex pattern: ${error}` }
  }
  const disk = await server.disk()
  const target = await disk.realpath(await disk.find(path)).catch(unlessMissing)
  const found = target === null ? null : await disk.stat(target).catch(unlessMissing)
  if (!target || (!found?.isFile() && !found?.isDirectory())) {
    return { error: `Search path does not exist: ${path}` }
  }

  const isIncluded = createIncludeFilter(include)
  const { hasPerlGrep } = await findSystem(server)
  const [root, files] = found.isFile()
    ? [posix.dirname(target), `printf '%s\\0' ${quoteForShell(`./${posix.basename(target)}`)}`]
    : [target, listTexts()]
  const options = hasPerlGrep
    ? `-P -e ${quoteForShell(toPerl(pattern))}`
    : `-E -e ${quoteForShell(toExtended(pattern))}`
  const script = `cd ${quoteForShell(root)} && ${files} | xargs -0 grep -HnIis ${options} /dev/null | cut -b 1-${LONGEST_LINE}; :`

  const results: GrepMatch[] = []
  const search = await searchFor(server, script, signal, '\n', (row) => {
    const [, file, line, text = ''] = row.match(/^\.\/(.*?):(\d+):(.*)$/s) ?? []
    if (!file || !isIncluded(file)) return true
    if (hasPerlGrep || expression.test(text))
      results.push({ file, line: Number(line), text: takeExcerpt(text) })
    return results.length < MAX_RESULTS
  })
  return {
    results,
    truncated: results.length === MAX_RESULTS,
    timedOut: search === 'timed out',
    searchTime: Math.round(performance.now() - started),
  }
}

/** Some files have all their text in one line, of which no more than its beginning is shown. */
const LONGEST_LINE = 20_000

function listTexts(): string {
  const folders = [...IGNORE_DIRS].map((name) => `-o -name ${quoteForShell(name)}`).join(' ')
  const extensions = [...BINARY_EXTENSIONS]
    .map((extension) => `! -iname ${quoteForShell(`*${extension}`)}`)
    .join(' ')
  const blocks = MAX_FILE_BYTES / 512 + 1
  return `find . -type d \\( -name '.?*' ${folders} \\) -prune -o -type f -size -${blocks} ${extensions} -print0 2>/dev/null`
}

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

/** Gives each thing that was found to `take`, until that has enough or the time is over. */
async function searchFor(
  server: Server,
  script: string,
  signal: AbortSignal,
  separator: string,
  take: (found: string) => boolean,
): Promise<'complete' | 'enough' | 'timed out'> {
  const enough = new AbortController()
  const limit = AbortSignal.timeout(LIMIT_MS)
  let waiting = ''
  try {
    await runScript(server, script, {
      signal: AbortSignal.any([signal, enough.signal, limit]),
      onOutput(text) {
        const parts = (waiting + text).split(separator)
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

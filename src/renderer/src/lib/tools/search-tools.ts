/** Finding files by their names and lines by what they hold. */

import { splitPathPattern } from '#shared/path-pattern.ts'
import { orThrow } from '../../base/ipc/or-failed.ts'
import { sessionFiles } from '../../base/ipc/session-files.ts'
import type { ToolRegistry } from '../agent/tool-registry.ts'
import { isByChat } from '../bots/bot-folders.ts'
import { checkLength } from './answer-length.ts'
import { checkRealPath, closedTo, getRealPath, isOnOtherComputer, needsReadApproval } from './file-reach.ts'
import { beginsAtHome, isPathInside, nameFound, resolveToolPath } from './tool-paths.ts'
import type { ToolContext, ToolHandler } from './tool-types.ts'

export function registerSearchTools(registry: ToolRegistry): void {
  registry.register(globHandler)
  registry.register(grepHandler)
}

type Place = Pick<ToolContext, 'workingFolder' | 'sshConnectionId' | 'bot'>

/** The folder to search. Undefined stands for the host's own folder, when the session has none. */
function resolveSearchPath(input: unknown, context: Place): string | undefined {
  const path = resolveToolPath(input, context)
  return path === '.' ? undefined : path
}

/**
 * Patterns that may lead out of the folder, by a root, a drive or "..", also as one of their choices. What they find outside
 * is left out, but on Windows the mere look at "//server" hands that server the owner's sign-in.
 */
const LEADS_OUT = /(^\s*|[{,])([\\/~]|[a-z]:)|^\s*\{[^\\/]*[{,][,}]|\.\./i

function requiresApproval(input: Record<string, unknown>, context: Place): boolean {
  return needsReadApproval(resolveSearchPath(input.path, context), context)
}

/**
 * Whether the pattern begins with the name of another computer, as in "//server". The two separators may also meet only
 * where the choices of a pattern are put together.
 */
const namesComputer = (pattern: string, context: Place): boolean =>
  pattern.startsWith('{') || /^[\\/]\{/.test(pattern)
    ? /[\\/]{2}|[{,][\\/]/.test(pattern) && isOnOtherComputer('//', context)
    : isOnOtherComputer(pattern, context)

const LONGEST_FOR_CHAT_MS = 5000

/** Searches for people in a bot's chat have limits: they keep a core busy, as often as anybody there likes. */
const limitsOf = (context: ToolContext) =>
  context.bot ? { closed: closedTo(context), limitMs: LONGEST_FOR_CHAT_MS } : {}

export const globHandler: ToolHandler = {
  isReadOnly: true,
  forStrangers: (input, caller) => !LEADS_OUT.test(String(input.pattern)) && !requiresApproval(input, caller),
  group: 'search',
  definition: {
    name: 'Glob',
    description: 'Fast file pattern matching tool',
    inputSchema: {
      type: 'object',
      properties: {
        pattern: { type: 'string', description: 'Glob pattern to match files' },
        path: {
          type: 'string',
          description: 'Optional search directory (absolute or relative to the working folder)',
        },
      },
      required: ['pattern'],
    },
  },

  async execute(input, context) {
    const wanted = readPattern(input)
    // "~" moves from the pattern to the path, since in a pattern the host would take it for a folder of this name.
    const place = beginsAtHome(wanted) ? '~' : input.path
    const pattern = beginsAtHome(wanted) ? wanted.slice(2) : wanted
    const path = resolveSearchPath(place, context)
    await checkRealPath(path ?? '.', context, 'read')
    // The search also follows links in the folders with which a pattern begins. For a bot, `keepInside` leaves out what is
    // found there.
    const { folder } = splitPathPattern(pattern)
    if (folder && !context.bot)
      await checkRealPath(resolveToolPath(folder, { workingFolder: path }), context, 'read')
    const request = { pattern, path, ...limitsOf(context) }
    const found = orThrow(await sessionFiles(context)('globFiles', request, context.signal))
    const paths = context.bot ? await keepInside(found.paths, path ?? '.', context) : found.paths
    const files = paths.map((each) => nameFound(each, place))
    const note = describeNotSearched(found.notSearched, place)
    const answer = JSON.stringify(note ? { files, note } : files)
    return checkLength(answer, 'Search a smaller folder, or with a narrower pattern.')
  },

  requiresApproval: (input, context) =>
    requiresApproval(input, context) || namesComputer(String(input.pattern), context),
}

export const grepHandler: ToolHandler = {
  isReadOnly: true,
  forStrangers: 'unasked',
  group: 'search',
  definition: {
    name: 'Grep',
    description: 'Search file contents using regular expressions',
    inputSchema: {
      type: 'object',
      properties: {
        pattern: { type: 'string', description: 'Regex pattern to search for' },
        path: {
          type: 'string',
          description: 'Directory to search in (absolute or relative to the working folder)',
        },
        include: { type: 'string', description: 'File pattern filter, e.g. *.ts' },
      },
      required: ['pattern'],
    },
  },

  async execute(input, context) {
    const path = resolveSearchPath(input.path, context)
    await checkRealPath(path ?? '.', context, 'read')
    const include = typeof input.include === 'string' ? input.include : undefined
    const request = { pattern: readPattern(input), path, include, ...limitsOf(context) }
    const found = orThrow(await sessionFiles(context)('grepFiles', request, context.signal))
    const { results, notSearched, documents, tooLarge, more, onlyUtf8, ...facts } = found
    if (results.some(({ file }) => isByChat(resolveToolPath(file, { workingFolder: path }))))
      context.noteChat?.()
    const named = results.map((match) => ({ ...match, file: nameFound(match.file, input.path) }))
    // Where `path` is the file itself, it is named whole.
    const isFile = results[0]?.file === ''
    const rest = more.map(({ file, lines }) => `${nameFound(isFile ? '' : file, input.path)} (${lines})`)
    const note = [
      rest.length ? `These are the first ${results.length} lines. More in: ${listShortly(rest)}.` : '',
      describeNotSearched(notSearched, input.path),
      describeDocuments(documents),
      tooLarge.length ? `Too large to search: ${listShortly(tooLarge)}.` : '',
      onlyUtf8 ? 'Files in other encodings than UTF-8 were not searched for these letters.' : '',
    ]
    return JSON.stringify({ results: named, ...facts, note: note.filter(Boolean).join(' ') || undefined })
  },

  requiresApproval,
}

/** Names the folders that a search has left out: a model that reads "nothing found" would take it for the whole folder. */
function describeNotSearched(folders: string[], searched: unknown): string {
  const named = folders.map((folder) => nameFound(folder, searched))
  return named.length ? `Not searched: ${listShortly(named)}. To search one of them, name it in "path".` : ''
}

/**
 * Tells only how many documents there are and of which kinds, since an office has thousands. How to read them matters to few
 * searches.
 */
function describeDocuments(names: string[]): string {
  const kinds = [...new Set(names.map((name) => name.slice(name.lastIndexOf('.')).toLowerCase()))].sort()
  if (!kinds.length) return ''
  const count = names.length === 1 ? '1 file that is' : `${names.length} files that are`
  return `Not searched: ${count} no plain text (${kinds.join(', ')}).`
}

/** An agent that renames something needs all names, and each further search costs the whole conversation again. */
const MOST_NAMED = 100

function listShortly(names: string[]): string {
  const others = names.length - MOST_NAMED
  return names.slice(0, MOST_NAMED).join(', ') + (others > 0 ? ` and ${others} more` : '')
}

function readPattern({ pattern }: Record<string, unknown>): string {
  if (typeof pattern !== 'string' || !pattern) throw new Error('The search requires a "pattern" string')
  return pattern
}

/** Leaves out what was found outside of the folder, where a pattern may lead by ".." or a link. */
async function keepInside(paths: string[], folder: string, context: ToolContext): Promise<string[]> {
  const root = await getRealPath(folder, context)
  const parents = new Map<string, Promise<boolean>>()
  const isInside = (path: string) => {
    const parent = resolveToolPath(path, { workingFolder: folder }).replace(/[\\/][^\\/]*$/, '') || '/'
    const known = parents.get(parent)
    if (known) return known
    const answer = getRealPath(parent, context).then((real) => isPathInside(real, root))
    parents.set(parent, answer)
    return answer
  }
  const inside = await Promise.all(paths.map(isInside))
  return paths.filter((_path, index) => inside[index])
}

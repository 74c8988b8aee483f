/**
 * What searches on this machine and on servers have in common: their limits, the files that they leave out, and what they
 * show of a line.
 */
import type { Failed } from '#shared/answers.ts'
import { errorMessage } from '#shared/error-message.ts'
import { ARCHIVES, DOCUMENTS } from '#shared/no-texts.ts'
import { type PathFilter, readPathList } from '#shared/path-pattern.ts'

export const MAX_FILE_BYTES = 10 * 1024 * 1024
export const MAX_RESULTS = 100
/** A list of every file of a large disk is nothing that anybody could use. */
export const MAX_PATHS = 200_000
export const FOUND_TOO_MUCH =
  'The search took too long or found too much. Name a smaller folder or a narrower pattern.'
/** How long a search goes on counting matches once it has found all that it lists. */
export const COUNTING_MS = 2000
const LONGEST_TEXT = 200
const BEFORE_MATCH = 50

export const IGNORE_DIRS = new Set(
  (
    'node_modules .git .svn .hg .bzr dist build out .next .nuxt .output coverage .nyc_output .cache ' +
    '.parcel-cache vendor target bin obj .gradle __pycache__ .pytest_cache .mypy_cache .venv venv env'
  ).split(' '),
)

/** Folders that a search leaves out without naming them in `notSearched`, since nobody misses anything there. */
export const VERSION_CONTROL = new Set(['.git', '.svn', '.hg', '.bzr'])

export const isPassedOver = (folder: string, filter: PathFilter) =>
  IGNORE_DIRS.has(folder) && !filter.names(folder)

/** The text from the last dot, in lower case: a file called ".env" has the extension ".env". */
export function extensionOf(name: string): string {
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot).toLowerCase()
}

export const BINARY_EXTENSIONS = new Set([
  ...DOCUMENTS,
  ...ARCHIVES,
  ...'.png .jpg .jpeg .gif .bmp .webp .svg .ico .mp4 .avi .mov .mkv .mp3 .wav .flac'.split(' '),
  ...'.exe .dll .so .dylib .woff .woff2 .ttf .eot .otf .db .sqlite .sqlite3'.split(' '),
])

/** The beginning of a line or, where it matches further on, as in a paragraph or a packed script, what is around that place. */
export function takeExcerpt(line: string, place: number): string {
  const text = line.trim()
  const match = place - line.search(/\S/)
  const isInView = text.length <= LONGEST_TEXT || match < LONGEST_TEXT - BEFORE_MATCH
  const shown = isInView ? text : `…${text.slice(match - BEFORE_MATCH)}`
  // The cut may go through the middle of an emoji, and model servers refuse half a character.
  return shown.slice(0, LONGEST_TEXT).toWellFormed()
}

export const noFolder = (error: string): Failed => ({ error, words: { reason: 'noFolder' } })

/** What to write in place of signs that other search tools know and JavaScript takes for letters. */
function replaceForeign(expression: string): string | undefined {
  if (/(?<!\\)(?:\\\\)*\\p\{[a-z]/i.test(expression))
    return '\\p{…} is unknown here. Name the letters, as in [\\u4e00-\\u9fff] for \\p{Han} and [a-z\\u00c0-\\u024f] for \\p{L}.'
  const parts = expression.match(/\\.|\[(?:\\.|[^\]\\])*\]/gs)
  if (parts?.some((part) => /[^\\]\[:[a-z]+:\]$/.test(part)))
    return '[:…:] is unknown here. Write \\d for [[:digit:]], \\s for [[:space:]], \\S for [^[:space:]], [a-z] for [[:alpha:]].'
  return undefined
}

/** The expression of a search for lines, or what is wrong with it or with the filter. */
export function checkSearch(
  pattern: string,
  include: string,
): { expression: string; error?: undefined } | Failed {
  // Other search tools need `(?i)` to ignore capitals. This search always does, and JavaScript does not know the sign.
  const expression = pattern.replace(/^\(\?i\)/, '')
  try {
    new RegExp(expression, 'i')
  } catch (error) {
    return { error: `Invalid regex pattern: ${error}`, words: { reason: 'badPattern' } }
  }
  const instead = replaceForeign(expression)
  if (instead) return { error: `Invalid regex pattern: ${instead}`, words: { reason: 'badPattern' } }
  try {
    readPathList(include)
  } catch (error) {
    return { error: errorMessage(error) }
  }
  return { expression }
}

/** Reads results that tools give as JSON. */
import { Allow, parse } from 'partial-json'
import { CUT_NOTE } from '../../../base/cut-text.ts'

export interface GrepMatch {
  /** Relative to the searched folder. */
  file: string
  line: number
  text: string
}

/** Nothing for what is no list of matches. Where the text was cut, the last of them may not be whole. */
export function readMatches(output: string): GrepMatch[] | undefined {
  const parsed = parseJson(output)
  const list = Array.isArray(parsed) ? parsed : (parsed as { results?: unknown } | undefined)?.results
  const isWhole = (match?: GrepMatch) => typeof match?.text === 'string' && typeof match.file === 'string'
  return Array.isArray(list) ? list.filter(isWhole) : undefined
}

/** Beside a list of paths, a record says what was not searched. */
export function readPaths(output: string): string[] | undefined {
  const parsed = parseJson(output)
  const list = Array.isArray(parsed) ? parsed : (parsed as { files?: unknown } | undefined)?.files
  return Array.isArray(list) ? list.filter((path) => typeof path === 'string') : undefined
}

/** Leaves out what the block that shows the list could not draw. */
export function parseList<Item>(
  output: string,
  isItem: (item: Item | undefined) => boolean,
): Item[] | undefined {
  const parsed = parseJson(output)
  return Array.isArray(parsed) ? parsed.filter(isItem) : undefined
}

/** Of a text that was cut, as the stores cut a long one, what is left of its content. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text) ?? undefined
  } catch {
    return /^[{[]/.test(text) && CUT_NOTE.test(text) ? parsePartly(text.replace(CUT_NOTE, '')) : undefined
  }
}

function parsePartly(text: string): unknown {
  try {
    return parse(text, Allow.ALL)
  } catch {
    return undefined
  }
}

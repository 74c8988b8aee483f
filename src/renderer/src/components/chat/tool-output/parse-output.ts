/** Reads results that tools give as JSON. */
import { Allow, parse } from 'partial-json'
import { CUT_NOTE } from '../../../base/cut-text.ts'

export interface GrepMatch {
  /** Relative to the searched folder. */
  file: string
  line: number
  text: string
}

/**
 * Undefined for an output that is no list of matches. Where the output was cut, the last match may have only a part of its
 * text; it is left out if it has none.
 */
export function readMatches(output: string): GrepMatch[] | undefined {
  const parsed = parseJson(output)
  const list = Array.isArray(parsed) ? parsed : (parsed as { results?: unknown } | undefined)?.results
  const isWhole = (match?: GrepMatch) => typeof match?.text === 'string' && typeof match.file === 'string'
  return Array.isArray(list) ? list.filter(isWhole) : undefined
}

/** The output is a list of paths, or a record that also says what was not searched. */
export function readPaths(output: string): string[] | undefined {
  const parsed = parseJson(output)
  const list = Array.isArray(parsed) ? parsed : (parsed as { files?: unknown } | undefined)?.files
  return Array.isArray(list) ? list.filter((path) => typeof path === 'string') : undefined
}

/** Leaves out entries that the card could not draw. */
export function parseList<Item>(
  output: string,
  isItem: (item: Item | undefined) => boolean,
): Item[] | undefined {
  const parsed = parseJson(output)
  return Array.isArray(parsed) ? parsed.filter(isItem) : undefined
}

/** Also reads JSON that the stores have cut, as far as it goes. */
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

export interface GrepMatch {
  /** Relative to the searched folder. */
  file: string
  line: number
  text: string
}

/** Nothing for what is no list of matches, such as a text that was cut. */
export function readMatches(output: string): GrepMatch[] | undefined {
  const parsed = parseJson(output)
  const list = Array.isArray(parsed) ? parsed : (parsed as { results?: unknown } | undefined)?.results
  return Array.isArray(list) ? list : undefined
}

export function parseList<Item>(output: string): Item[] | undefined {
  const parsed = parseJson(output)
  return Array.isArray(parsed) ? parsed : undefined
}

export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text) ?? undefined
  } catch {
    return undefined
  }
}

/*
 * Lists the search providers on offer and finds one by its stored value.
 */
import type { websearch } from '../../../locales/en/settings/websearch.ts'

interface SearchProvider {
  /**
   * Bound to the keys of the English descriptions, so an entry without a description fails the
   * type check.
   */
  value: keyof typeof websearch.describe
  label: string
  /**
   * When left out, no key field or summary line appears, and the test runs without a key.
   */
  needsKey?: boolean
}

/** In the order in which they are offered. */
export const searchProviders: SearchProvider[] = [
  { value: 'tavily', label: 'Tavily', needsKey: true },
  { value: 'searxng', label: 'Searxng' },
  { value: 'exa', label: 'Exa', needsKey: true },
  { value: 'exa-mcp', label: 'Exa MCP' },
  { value: 'bocha', label: 'Bocha', needsKey: true },
  { value: 'zhipu', label: 'Zhipu', needsKey: true },
  { value: 'google', label: 'Google' },
  { value: 'bing', label: 'Bing' },
  { value: 'baidu', label: 'Baidu' },
]

/**
 * Takes any string and returns undefined for an unknown one, which callers must allow for.
 */
export const findSearchProvider = (value: string) =>
  searchProviders.find((provider) => provider.value === value)

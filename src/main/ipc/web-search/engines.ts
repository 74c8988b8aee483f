/**
 * The search engines, in the order in which the settings offer them. Each has an address that a variable of
 * the environment replaces, such as `SEARXNG_SEARCH_URL` for an instance of one's own.
 */
import type { HttpRequest } from '#shared/services/api-proxy.ts'

export interface Search {
  query: string
  apiKey: string
  maxResults: number
  searchMode: string
  /** Milliseconds without a sign from the engine. */
  timeout: number
  signal: AbortSignal
}

/** One hit as the engine describes it: any field may be missing, or of another kind. */
export type Result = Record<string, unknown>

/** What an engine answers as a whole. */
export type Answer = Record<string, unknown>

interface EngineText {
  value: string
  label: string
  description: string
}

/** The path follows the engine's address. */
type EngineRequest = Omit<HttpRequest, 'url'> & { path: string }

export interface HttpEngine extends EngineText {
  kind: 'http'
  address: string
  needsKey: boolean
  request(search: Search): EngineRequest
  /** The same request with the key in another place, for an engine that refuses it in the first. */
  requestOtherwise?(search: Search): EngineRequest
  /** Finds the list of hits. Anything but a list means that the engine has not searched. */
  results?(answer: Answer): unknown
  /** Says why an empty list does not mean that there are no hits. */
  findFault?(answer: Answer): string | undefined
  /** Follows the error when the engine refuses a search. */
  advice?: string
  title?(result: Result): unknown
  url?(result: Result): unknown
  /** Engines mostly agree on the names of title, address and score, but not on those of the text and its date. */
  content(result: Result): unknown
  publishedDate(result: Result): unknown
}

/** Shows its results in the user's own browser. */
export interface BrowserEngine extends EngineText {
  kind: 'browser'
  address: string
  path: string
}

export type Engine = HttpEngine | BrowserEngine | (EngineText & { kind: 'mcp' })

export const ENGINES: Engine[] = [
  {
    value: 'tavily',
    label: 'Tavily',
    description: 'AI-powered search API',
    kind: 'http',
    address: 'https://api.tavily.com',
    needsKey: true,
    request: ({ query, apiKey, maxResults, searchMode }) =>
      post('/search', { query, api_key: apiKey, max_results: maxResults, search_mode: searchMode }),
    requestOtherwise: ({ query, apiKey, maxResults, searchMode }) =>
      post(
        '/search',
        { query, max_results: maxResults, search_mode: searchMode },
        { Authorization: `Bearer ${apiKey}` },
      ),
    content: (result) => result.content,
    publishedDate: (result) => result.published_date,
  },
  {
    value: 'searxng',
    label: 'Searxng',
    description: 'Open-source metasearch engine',
    kind: 'http',
    address: 'https://searx.be',
    needsKey: false,
    request: ({ query, maxResults }) => ({
      method: 'GET',
      headers: {},
      path: `/search?q=${encodeURIComponent(query)}&format=json&limit=${maxResults}`,
    }),
    findFault({ unresponsive_engines: silent }) {
      // Searxng only asks other engines, which take a busy instance for a robot.
      if (!Array.isArray(silent) || !silent.length) return undefined
      return `None of its engines has answered: ${silent.map((entry) => [entry].flat().join(' ')).join(', ')}.`
    },
    advice: 'Most public instances refuse programs: name one of your own in the variable SEARXNG_SEARCH_URL.',
    content: (result) => result.content,
    publishedDate: (result) => result.published_date ?? result.publishedDate,
  },
  {
    value: 'exa',
    label: 'Exa',
    description: 'AI search API',
    kind: 'http',
    address: 'https://api.exa.ai',
    needsKey: true,
    request: ({ query, apiKey, maxResults, searchMode }) => {
      // Exa gives titles alone unless it is asked for `contents`.
      const contents = { text: { maxCharacters: 2000 } }
      const wish = { query, numResults: maxResults, searchMode, contents }
      return post('/search', wish, { 'x-api-key': apiKey })
    },
    content: (result) => result.snippet || result.text,
    publishedDate: (result) => result.publishedDate,
  },
  { value: 'exa-mcp', label: 'Exa MCP', description: 'Exa via MCP server', kind: 'mcp' },
  {
    value: 'bocha',
    label: 'Bocha',
    description: 'Chinese search engine',
    kind: 'http',
    address: 'https://api.bochaai.com',
    needsKey: true,
    request: ({ query, apiKey, maxResults }) =>
      post(
        '/v1/web-search',
        { query, summary: true, count: maxResults },
        { Authorization: `Bearer ${apiKey}` },
      ),
    results: ({ data }) => Object(Object(data).webPages).value,
    title: (result) => result.name,
    content: (result) => result.summary || result.snippet,
    publishedDate: (result) => result.datePublished,
  },
  {
    value: 'zhipu',
    label: 'Zhipu',
    description: 'ZhiPu AI search',
    kind: 'http',
    address: 'https://open.bigmodel.cn',
    needsKey: true,
    request: ({ query, apiKey, maxResults }) =>
      post(
        '/api/paas/v4/web_search',
        { search_query: query, search_engine: 'search_std', search_intent: false, count: maxResults },
        { Authorization: `Bearer ${apiKey}` },
      ),
    results: ({ search_result }) => search_result,
    url: (result) => result.link,
    content: (result) => result.content,
    publishedDate: (result) => result.publish_date,
  },
  browserEngine('google', 'Google', 'https://www.google.com', '/search?q='),
  browserEngine('bing', 'Bing', 'https://www.bing.com', '/search?q='),
  browserEngine('baidu', 'Baidu', 'https://www.baidu.com', '/s?wd='),
]

export function addressOf({ value, address }: HttpEngine | BrowserEngine): string {
  return (process.env[`${value.toUpperCase()}_SEARCH_URL`] || address).replace(/\/+$/, '')
}

function post(path: string, body: object, headers: Record<string, string> = {}): EngineRequest {
  return {
    method: 'POST',
    path,
    headers: { 'Content-Type': 'application/json', ...headers },
    body: JSON.stringify(body),
  }
}

function browserEngine(value: string, label: string, address: string, path: string): BrowserEngine {
  return { value, label, description: 'Local search via browser', kind: 'browser', address, path }
}

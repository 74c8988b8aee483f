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

/** What an engine says of one hit; nothing in it is certain. */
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
  /** With the key in the other place, for who refuses it in the first. */
  requestOtherwise?(search: Search): EngineRequest
  /** Anything but a list means that the engine has not searched. */
  results?(answer: Answer): unknown
  /** Why an empty list tells nothing. */
  findFault?(answer: Answer): string | undefined
  /** What to do where it refuses. */
  advice?: string
  title?(result: Result): unknown
  url?(result: Result): unknown
  /** Title, address and score mostly have the same names; these have not. */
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
      // It only asks others, which take a busy instance for a robot.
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
      // Without being asked for it, the engine gives titles alone.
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

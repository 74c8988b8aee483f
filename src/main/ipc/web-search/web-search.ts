import { errorMessage } from '#shared/error-message.ts'
import type { SearchRefusal, WebSearchHit } from '#shared/services/web-search.ts'
import { readForeignJson } from '../../foreign-json.ts'
import type { Host } from '../../host.ts'
import { hideSecrets } from '../../http/log-text.ts'
import {
  type Answer,
  addressOf,
  type BrowserEngine,
  ENGINES,
  type HttpEngine,
  type Result,
  type Search,
} from './engines.ts'
import { makeHttpRequest } from './request.ts'

export function registerWebSearchHandlers({ channel, desktop }: Host): void {
  channel.serve('WebSearchService', {
    async search({ provider, timeout, ...request }, signal) {
      const search: Search = {
        query: request.query.trim(),
        apiKey: request.apiKey?.trim() ?? '',
        maxResults: request.maxResults || 5,
        searchMode: request.searchMode || 'web',
        timeout: timeout || 30_000,
        signal,
      }
      if (!search.query) return { error: 'Search query is required' }
      // Neither what is searched for nor the key belongs in a log.
      const { query, apiKey, signal: _, ...loggable } = search
      const asked = { provider, queryLength: query.length }
      console.log('[WebSearch] Request', { ...asked, ...loggable, hasKey: apiKey !== '' })

      try {
        const found = await find(provider, search, desktop)
        return { ...found, query, provider }
      } catch (error) {
        const message = errorMessage(error)
        const { loggable = message, refusal } = error instanceof SearchError ? error : {}
        console.error('[WebSearch] Failed', { ...asked, message: loggable })
        return { error: message, words: Object(error).words, refusal }
      }
    },

    getSearchConfig: () => ({ providers: ENGINES.map(({ value }) => value) }),
    listProviders: () => ({
      providers: ENGINES.map(({ value, label, description }) => ({ value, label, description })),
    }),
  })
}

/** `message` may repeat the query, as engines do in their answers, so only `loggable` goes into the log. */
class SearchError extends Error {
  readonly loggable: string
  readonly refusal: SearchRefusal | undefined
  constructor(loggable: string, message: string, refusal?: SearchRefusal) {
    super(message)
    this.loggable = loggable
    this.refusal = refusal
  }
}

interface Found {
  results: WebSearchHit[]
  totalResults: number
}

async function find(provider: string, search: Search, desktop: Host['desktop']): Promise<Found> {
  const engine = ENGINES.find(({ value }) => value === provider)
  switch (engine?.kind) {
    case 'http':
      return askEngine(engine, search)
    case 'browser':
      return openResults(engine, search.query, desktop)
    case 'mcp':
      return {
        results: [
          {
            title: 'Exa MCP Search',
            url: '',
            content:
              'Exa MCP search requires an MCP server connection. Please configure an MCP server with Exa search capabilities.',
          },
        ],
        totalResults: 0,
      }
    case undefined:
      throw new Error(`Unsupported provider: ${provider}`)
  }
}

async function askEngine(engine: HttpEngine, search: Search): Promise<Found> {
  if (engine.needsKey && !search.apiKey) throw new Error(`${engine.label} API key is required`)
  const ask = ({ path, ...request }: ReturnType<HttpEngine['request']>) =>
    makeHttpRequest({ ...request, url: addressOf(engine) + path }, search.timeout, search.signal)
  let answer = await ask(engine.request(search))
  if (answer.status === 401 && engine.requestOtherwise) answer = await ask(engine.requestOtherwise(search))
  // The key is hidden, since the caller stores what went wrong and shows it to the model.
  const words = hideSecrets(answer.text, [search.apiKey])
  if (answer.status !== 200) {
    const failure = `${engine.label} API error: ${answer.status}`
    const message = [`${failure} - ${words}`, engine.advice].filter(Boolean).join('\n')
    throw new SearchError(failure, message, { status: answer.status, answer: words })
  }
  const whole = parseAnswer(answer.text)
  const list = engine.results ? engine.results(whole) : whole.results
  if (!Array.isArray(list)) {
    const failure = `${engine.label} has answered without results`
    const message = [`${failure}: ${words}`, engine.advice].filter(Boolean).join('\n')
    throw new SearchError(failure, message, { status: answer.status, answer: words })
  }
  const fault = list.length ? undefined : engine.findFault?.(whole)
  if (fault) throw new SearchError(fault, `${engine.label}: ${fault}`)
  // Not every engine keeps to the number that it was asked for.
  const results = list.slice(0, search.maxResults).map((given) => {
    const result: Result = Object(given)
    return {
      title: textOf(engine.title ? engine.title(result) : result.title),
      url: textOf(engine.url ? engine.url(result) : result.url),
      content: textOf(engine.content(result)),
      score: typeof result.score === 'number' ? result.score : undefined,
      publishedDate: textOf(engine.publishedDate(result)) || undefined,
    }
  })
  return { results, totalResults: results.length }
}

/** An empty object for what is not JSON, such as a web page with a captcha. */
const parseAnswer = (text: string): Answer => Object(readForeignJson(text))

async function openResults(engine: BrowserEngine, query: string, desktop: Host['desktop']): Promise<Found> {
  const url = addressOf(engine) + engine.path + encodeURIComponent(query)
  const problem = await desktop.openUrl(url)
  if (problem) throw new SearchError('Failed to open browser', `Failed to open browser: ${problem}`)
  const content = `Your search for "${query}" has been opened in your default browser.`
  return { results: [{ title: 'Search opened in browser', url, content }], totalResults: 1 }
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

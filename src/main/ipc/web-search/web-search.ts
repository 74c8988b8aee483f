import { errorMessage } from '#shared/error-message.ts'
import type { WebSearchHit } from '#shared/services/web-search.ts'
import type { Host } from '../../host.ts'
import { hideSecrets } from '../../http/log-text.ts'
import {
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
        console.error('[WebSearch] Failed', {
          ...asked,
          message: error instanceof SearchError ? error.loggable : message,
        })
        return { error: message }
      }
    },

    getSearchConfig: () => ({ providers: ENGINES.map(({ value }) => value) }),
    listProviders: () => ({
      providers: ENGINES.map(({ value, label, description }) => ({ value, label, description })),
    }),
  })
}

/** Its message may repeat the query or the key, as engines do in their answers: it is for the caller alone. */
class SearchError extends Error {
  readonly loggable: string
  constructor(loggable: string, message: string) {
    super(message)
    this.loggable = loggable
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
  const { path, ...request } = engine.request(search)
  const answer = await makeHttpRequest(
    { ...request, url: addressOf(engine) + path },
    search.timeout,
    search.signal,
  )
  if (answer.status !== 200) {
    const failure = `${engine.label} API error: ${answer.status}`
    // The caller stores what went wrong and shows it to the model.
    const reason = hideSecrets(answer.text, [search.apiKey])
    throw new SearchError(failure, `${failure} - ${reason}`)
  }
  // Not every engine keeps to the number that it was asked for.
  const found = (parseAnswer(answer.text).results ?? []).slice(0, search.maxResults)
  const results = found.map((result) => ({
    title: textOf(result.title),
    url: textOf(result.url),
    content: textOf(engine.content(result)),
    score: typeof result.score === 'number' ? result.score : undefined,
    publishedDate: textOf(engine.publishedDate(result)) || undefined,
  }))
  return { results, totalResults: results.length }
}

function parseAnswer(text: string): { results?: Result[] | null } {
  try {
    return JSON.parse(text)
  } catch (error) {
    throw new SearchError('The answer is not JSON.', (error as Error).message)
  }
}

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

import type { ExchangeWords } from './api-proxy.ts'

export interface WebSearchService {
  search(args: WebSearchRequest): WebSearchAnswer | FailedSearch
  getSearchConfig(): { providers: string[] }
  listProviders(): { providers: { value: string; label: string; description: string }[] }
}

export interface FailedSearch {
  error: string
  /** Why the engine could not be reached or did not answer. */
  words?: ExchangeWords | undefined
  refusal?: SearchRefusal | undefined
}

/** What the engine itself has said. */
export interface SearchRefusal {
  status: number
  answer: string
}

export interface WebSearchRequest {
  query: string
  provider: string
  apiKey?: string
  maxResults?: number
  searchMode?: string
  /** Milliseconds. */
  timeout?: number
}

export interface WebSearchAnswer {
  error?: undefined
  results: WebSearchHit[]
  query: string
  provider: string
  totalResults: number
}

export interface WebSearchHit {
  title: string
  url: string
  content: string
  score?: number
  publishedDate?: string
}

import type { OrFailed } from '../answers.ts'

export interface WebSearchService {
  search(args: WebSearchRequest): OrFailed<WebSearchAnswer>
  getSearchConfig(): { providers: string[] }
  listProviders(): { providers: { value: string; label: string; description: string }[] }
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

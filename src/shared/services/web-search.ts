export interface WebSearchService {
  search(args: WebSearchRequest): WebSearchAnswer | { error: string; refusal?: SearchRefusal }
  getSearchConfig(): { providers: string[] }
  listProviders(): { providers: { value: string; label: string; description: string }[] }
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

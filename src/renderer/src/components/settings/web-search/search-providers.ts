/** In the order in which they are offered. */
export const searchProviders = [
  { value: 'tavily', label: 'Tavily', description: 'AI-powered search API', needsKey: true },
  { value: 'searxng', label: 'Searxng', description: 'Open-source metasearch engine' },
  { value: 'exa', label: 'Exa', description: 'AI search API', needsKey: true },
  { value: 'exa-mcp', label: 'Exa MCP', description: 'Exa via MCP server' },
  { value: 'bocha', label: 'Bocha', description: 'Chinese search engine', needsKey: true },
  { value: 'zhipu', label: 'Zhipu', description: 'ZhiPu AI search', needsKey: true },
  { value: 'google', label: 'Google', description: 'Local search via browser', isLocal: true },
  { value: 'bing', label: 'Bing', description: 'Local search via browser', isLocal: true },
  { value: 'baidu', label: 'Baidu', description: 'Local search via browser', isLocal: true },
]

export const findSearchProvider = (value: string) =>
  searchProviders.find((provider) => provider.value === value)

import { createServer, type IncomingMessage } from 'node:http'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from '#tests/support/application.ts'
import { listen, type OpenServer } from '#tests/support/listen.ts'

/** Stands for every engine, each under a path of its own. */
let engine: OpenServer
let app: Application
let answer = { status: 200, body: '' }
let asked: { request: IncomingMessage; body: string } | undefined

beforeAll(async () => {
  const server = createServer(async (request, response) => {
    asked = { request, body: await text(request) }
    if (answer.status) response.writeHead(answer.status).end(answer.body)
  })
  engine = await listen(server)
  const engines = ['TAVILY', 'SEARXNG', 'EXA', 'BOCHA', 'ZHIPU']
  app = await startApplication({
    env: Object.fromEntries(engines.map((name) => [`${name}_SEARCH_URL`, `${engine.address}/${name}/`])),
  })
})
afterAll(async () => {
  await app.close()
  await engine.close()
})

const found = { title: 'T', url: 'U', score: 0.5 }

test.each([
  {
    provider: 'tavily',
    url: '/TAVILY/search',
    body: { query: 'a&b 漢', api_key: 'geheim', max_results: 5, search_mode: 'web' },
    result: { content: 'C', published_date: 'D' },
  },
  {
    provider: 'searxng',
    url: '/SEARXNG/search?q=a%26b%20%E6%BC%A2&format=json&limit=5',
    result: { content: 'C', publishedDate: 'D' },
  },
  {
    provider: 'exa',
    url: '/EXA/search',
    headers: { 'x-api-key': 'geheim' },
    body: {
      query: 'a&b 漢',
      numResults: 5,
      searchMode: 'web',
      contents: { text: { maxCharacters: 2000 } },
    },
    result: { text: 'C', publishedDate: 'D' },
  },
  {
    provider: 'bocha',
    url: '/BOCHA/v1/web-search',
    headers: { authorization: 'Bearer geheim' },
    body: { query: 'a&b 漢', summary: true, count: 5 },
    result: { name: 'T', snippet: 'C', datePublished: 'D' },
    wrap: (results: object[]) => ({ code: 200, data: { webPages: { value: results } } }),
  },
  {
    provider: 'zhipu',
    url: '/ZHIPU/api/paas/v4/web_search',
    headers: { authorization: 'Bearer geheim' },
    body: { search_query: 'a&b 漢', search_engine: 'search_std', search_intent: false, count: 5 },
    result: { link: 'U', content: 'C', publish_date: 'D' },
    wrap: (results: object[]) => ({ search_result: results }),
  },
])('$provider is asked in its own way and answers like the others', async (engine) => {
  const results = [{ ...found, ...engine.result }, {}]
  answer = { status: 200, body: JSON.stringify(engine.wrap?.(results) ?? { results }) }
  const request = {
    query: ' a&b 漢 ',
    provider: engine.provider,
    apiKey: ' geheim ',
    maxResults: 0,
    timeout: 0,
  }
  const hit = await app.invoke('WebSearchService.search', request)
  expect(hit).toEqual({
    results: [
      { ...found, content: 'C', publishedDate: 'D' },
      { title: '', url: '', content: '' },
    ],
    query: 'a&b 漢',
    provider: engine.provider,
    totalResults: 2,
  })
  expect(asked?.request.url).toBe(engine.url)
  expect(asked?.request.headers).toMatchObject(engine.headers ?? {})
  expect(asked?.body && JSON.parse(asked.body)).toEqual(engine.body ?? '')
  expect(app.log()).not.toMatch(/漢|geheim/)
})

test('who refuses a key in the request is asked once more with it in the header', async () => {
  answer = { status: 401, body: '{}' }
  const request = { query: '漢', provider: 'tavily', apiKey: 'geheim' }
  const outcome = await app.invoke('WebSearchService.search', request)
  expect(outcome).toEqual({
    error: 'Tavily API error: 401 - {}',
    refusal: { status: 401, answer: '{}' },
  })
  expect(asked?.request.headers.authorization).toBe('Bearer geheim')
  expect(asked?.body).not.toContain('geheim')
})

test.each([
  ['a status other than 200', { provider: 'tavily' }, [201, 'no geheim'], 'Tavily API error: 201 - no ***'],
  ['an answer without a list', { provider: 'zhipu' }, [200, '{}'], 'Zhipu has answered without results: {}'],
  [
    'a search that others have blocked',
    { provider: 'searxng' },
    [200, '{"results":[],"unresponsive_engines":[["google","CAPTCHA"]]}'],
    'None of its engines has answered: google CAPTCHA.',
  ],
  ['an instance that is closed to programs', { provider: 'searxng' }, [403, ''], 'SEARXNG_SEARCH_URL'],
  [
    'an answer that is not JSON',
    { provider: 'searxng' },
    [200, 'none for 漢'],
    'Searxng has answered without results',
  ],
  ['a flood', { provider: 'searxng' }, [200, ' '.repeat(21 * 1024 * 1024)], 'larger than 20 MB'],
  ['a silent engine', { provider: 'searxng', timeout: 50 }, [0, ''], 'Request timeout after 50ms'],
  ['no key', { provider: 'exa', apiKey: ' ' }, [200, '{}'], 'Exa API key is required'],
  ['an unknown engine', { provider: 'x' }, [200, '{}'], 'Unsupported provider: x'],
  ['an empty query', { provider: 'x', query: ' ' }, [200, '{}'], 'Search query is required'],
  ['no browser to open', { provider: 'baidu' }, [200, '{}'], 'Failed to open browser: There is no display.'],
] as const)('%s is answered as an error', async (_name, request, [status, body], error) => {
  answer = { status, body }
  const outcome = await app.invoke('WebSearchService.search', { query: '漢', apiKey: 'geheim', ...request })
  expect(outcome).toMatchObject({ error: expect.stringContaining(error) })
  expect(app.log()).not.toMatch(/漢|geheim/)
})

/*
 * Checks web search from the tool registry down to the HTTP request. A local server plays the
 * search engine: it notes the path of the latest request in `asked` and answers each one with one
 * full result and two empty ones. It has to listen before the application starts, which gets its
 * address through the environment. The test's steps share one settings store, so their order
 * matters.
 */
import { createServer } from 'node:http'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { listen, type OpenServer } from '#tests/support/listen.ts'
import { beginPage, startApplicationForPage } from '#tests/support/page-modules.ts'

let engine: OpenServer
let app: Application
let asked = ''

beforeAll(async () => {
  const server = createServer((request, response) => {
    asked = request.url ?? ''
    response.end('{"results":[{"title":"T","url":"U","content":"C"},{},{}]}')
  })
  engine = await listen(server)
  app = await startApplicationForPage({ env: { SEARXNG_SEARCH_URL: engine.address } })
  await beginPage()
})
afterAll(async () => {
  await app.close()
  await engine.close()
})

test('models can search the web while its setting is on', async () => {
  // Imported here and not at the top, so that these modules load only after `beforeAll` has begun
  // the page.
  const { useSettingsStore } = await import('../../stores/settings-store.ts')
  const { toolRegistry } = await import('../agent/tool-registry.ts')
  const { ipcClient } = await import('../../base/ipc/ipc-client.ts')
  const { registerWebSearchTool } = await import('./web-search-tool.ts')
  const { updateSettings } = useSettingsStore.getState()
  const search = async (input: Record<string, unknown>) => {
    const context = { ipc: ipcClient, signal: new AbortController().signal }
    return JSON.parse(String((await toolRegistry.execute('WebSearch', input, context)).content))
  }

  const isOffered = () => toolRegistry.getDefinitions().some(({ name }) => name === 'WebSearch')

  registerWebSearchTool(toolRegistry)
  expect(isOffered()).toBe(false)
  updateSettings({ webSearchEnabled: true, webSearchProvider: 'searxng', webSearchMaxResults: 2 })
  // Zero counts as no wish: min(0 || 2, 2) = 2. The third hit is left out, and missing fields
  // become empty texts.
  expect(await search({ query: ' weather ', maxResults: 0 })).toEqual({
    results: [
      { title: 'T', url: 'U', content: 'C' },
      { title: '', url: '', content: '' },
    ],
    query: 'weather',
    provider: 'searxng',
    totalResults: 2,
  })
  expect(asked).toBe('/search?q=weather&format=json&limit=2')
  // More than the user's maximum is lowered to it: min(9, 2) = 2.
  await search({ query: 'weather', maxResults: 9 })
  expect(asked).toContain('limit=2')
  expect(await search({ query: '  ' })).toEqual({ error: 'Web search query is required' })

  updateSettings({ webSearchProvider: 'tavily' })
  // The last dot of the pattern demands that some reason follows the colon.
  expect(await search({ query: 'weather' })).toEqual({
    error: expect.stringMatching(/^Web search failed \(tavily\): ./),
  })
  expect(isOffered()).toBe(true)
  updateSettings({ webSearchEnabled: false })
  expect(isOffered()).toBe(false)
})

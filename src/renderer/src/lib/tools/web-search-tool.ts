/** Searches the web with the provider from the settings. */
import { shortenText } from '../../base/cut-text.ts'
import { asFailed, failure } from '../../base/ipc/or-failed.ts'
import { recallSettingsSecrets, useSettingsStore } from '../../stores/settings-store.ts'
import type { ToolRegistry } from '../agent/tool-registry.ts'
import type { ToolHandler } from './tool-types.ts'

export function registerWebSearchTool(registry: ToolRegistry): void {
  registry.register(webSearchHandler)
}

/** These providers only open their hits in the user's own browser. The agent gets none of them. */
const SEARCHING_IN_WINDOWS = ['google', 'bing', 'baidu']

/** In characters. Each later request carries along what a search has brought. An agent that wants a whole page opens it. */
const LONGEST_TEXT = 4000
/**
 * Used for the content of each hit and for the provider's error text, since both end up in the
 * conversation.
 */
const cut = (text: string) => shortenText(text, LONGEST_TEXT)

const webSearchHandler: ToolHandler = {
  isReadOnly: true,
  // Judged by the settings passed in, so switching the search on or off needs no new registration.
  isOn: ({ webSearchEnabled }) => webSearchEnabled,
  // A function, since the provider may change while the tool stays registered: with 'bing' it
  // answers false, with 'searxng' true.
  forStrangers: () => !SEARCHING_IN_WINDOWS.includes(useSettingsStore.getState().webSearchProvider),
  definition: {
    name: 'WebSearch',
    description:
      "Search the internet for real-time or up-to-date information. Use this tool proactively whenever the user asks about current events, recent news, live prices or data, latest software versions, today's weather, anything that may have changed after your training cut-off, or any topic where your knowledge may be stale. Do not rely on your training data alone for time-sensitive questions: search first.",
    inputSchema: {
      type: 'object',
      properties: {
        query: { type: 'string', description: 'The search query to execute' },
        maxResults: {
          type: 'number',
          description: 'Fewer results than the maximum that the user has set, which is the default',
        },
        searchMode: {
          type: 'string',
          enum: ['web', 'news'],
          description: 'Search mode (web, news, etc.)',
          default: 'web',
        },
      },
      required: ['query'],
    },
  },

  async execute(input, { ipc, signal }) {
    // A missing query becomes an empty text, and ' weather ' becomes 'weather'. A blank one fails
    // here, before any secret is recalled or request sent.
    const query = String(input.query ?? '').trim()
    if (!query) throw new Error('Web search query is required')
    // Has to come before `getState()`: the API key is taken from the state read after this wait.
    await recallSettingsSecrets()
    const { webSearchProvider, webSearchApiKey, webSearchMaxResults, webSearchTimeout } =
      useSettingsStore.getState()
    // The model can lower the user's maximum but not raise it. With a maximum of 5, a wish for 3
    // gives 3 and one for 9 gives 5; a missing wish, 0 or a text that is no number gives 5 as
    // well.
    const request = {
      query,
      provider: webSearchProvider,
      maxResults: Math.min(Number(input.maxResults) || webSearchMaxResults, webSearchMaxResults),
      searchMode: String(input.searchMode || 'web'),
      apiKey: webSearchApiKey,
      timeout: webSearchTimeout,
    }
    // A rejected call is turned into an answer too, so that both ways of failing meet the one
    // check below and get the provider's name in their message.
    const answer = await ipc.invoke('WebSearchService.search', request, signal).catch(asFailed)
    if (answer.error !== undefined)
      throw failure('noSearch', `Web search failed (${webSearchProvider}): ${cut(answer.error)}`)
    const results = answer.results.map((result) => ({ ...result, content: cut(result.content) }))
    // `results` comes after the spread, so the shortened hits replace those of the answer, while
    // its other fields, such as `totalResults`, go to the model as they came.
    return JSON.stringify({ ...answer, results })
  },
}

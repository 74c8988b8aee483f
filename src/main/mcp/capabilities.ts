/** What a server offers. Its answers are checked field by field, so that one odd entry does not cost the others. */
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { ResultSchema } from '@modelcontextprotocol/sdk/types.js'
import type { McpPromptInfo, McpResourceInfo, McpToolInfo } from '#shared/services/mcp.ts'

type Entry = Record<string, unknown>

export function fetchAllTools(client: Client): Promise<McpToolInfo[]> {
  return fetchAll(client, 'tools', ({ name, description, inputSchema, execution }) =>
    // Leaves out tools that run only as a task, whose result has to be fetched later: that is not supported here.
    typeof name === 'string' && Object(execution).taskSupport !== 'required'
      ? { name, description: textOf(description), inputSchema: Object(inputSchema) }
      : undefined,
  )
}

export function fetchAllResources(client: Client): Promise<McpResourceInfo[]> {
  return fetchAll(client, 'resources', ({ uri, name, description, mimeType }) =>
    typeof uri === 'string'
      ? { uri, name: textOf(name) ?? uri, description: textOf(description), mimeType: textOf(mimeType) }
      : undefined,
  )
}

export function fetchAllPrompts(client: Client): Promise<McpPromptInfo[]> {
  return fetchAll(client, 'prompts', ({ name, description, arguments: given }) =>
    typeof name === 'string'
      ? {
          name,
          description: textOf(description),
          arguments: Array.isArray(given)
            ? given.filter((argument) => textOf(Object(argument).name))
            : undefined,
        }
      : undefined,
  )
}

/**
 * No model reads this much of one server. A list that is still longer probably never ends, and would fill the host's memory.
 */
const MOST_PAGES = 100
const LARGEST_LIST = 20_000_000

/** Page by page, until a server repeats itself. */
async function fetchAll<Info>(
  client: Client,
  kind: 'tools' | 'resources' | 'prompts',
  read: (entry: Entry) => Info | undefined,
): Promise<Info[]> {
  if (!client.getServerCapabilities()?.[kind]) return []
  const found: Info[] = []
  const cursors = new Set<string>()
  let cursor: string | undefined
  let length = 0
  do {
    const page: Entry = await client.request(
      { method: `${kind}/list`, ...(cursor && { params: { cursor } }) },
      ResultSchema,
    )
    length += JSON.stringify(page).length
    const entries = Array.isArray(page[kind]) ? page[kind] : []
    found.push(...entries.flatMap((entry) => read(Object(entry)) ?? []))
    cursor = textOf(page.nextCursor)
    if (!cursor || cursors.has(cursor)) return found
    cursors.add(cursor)
  } while (cursors.size < MOST_PAGES && length < LARGEST_LIST)
  console.warn(`[MCP] A list of ${kind} goes on without an end; its first ${found.length} are used.`)
  return found
}

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

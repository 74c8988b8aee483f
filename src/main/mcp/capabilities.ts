/** What a server offers. Its answers are checked field by field, so that one odd entry does not cost the others. */
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { ResultSchema } from '@modelcontextprotocol/sdk/types.js'
import type { McpPromptInfo, McpResourceInfo, McpToolInfo } from '#shared/services/mcp.ts'

type Entry = Record<string, unknown>

export function fetchAllTools(client: Client): Promise<McpToolInfo[]> {
  return fetchAll(client, 'tools', ({ name, description, inputSchema }) =>
    typeof name === 'string'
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

/** Page by page. A server that repeats itself would otherwise keep this going for ever. */
async function fetchAll<Info>(
  client: Client,
  kind: 'tools' | 'resources' | 'prompts',
  read: (entry: Entry) => Info | undefined,
): Promise<Info[]> {
  if (!client.getServerCapabilities()?.[kind]) return []
  const found: Info[] = []
  const cursors = new Set<string>()
  let cursor: string | undefined
  do {
    const page: Entry = await client.request(
      { method: `${kind}/list`, ...(cursor && { params: { cursor } }) },
      ResultSchema,
    )
    const entries = Array.isArray(page[kind]) ? page[kind] : []
    found.push(...entries.flatMap((entry) => read(Object(entry)) ?? []))
    cursor = textOf(page.nextCursor)
    if (cursor && cursors.has(cursor)) break
    if (cursor) cursors.add(cursor)
  } while (cursor)
  return found
}

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

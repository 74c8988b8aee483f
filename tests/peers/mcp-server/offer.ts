/** What the test servers offer, the same over every transport; the library is the one of the protocol's makers. */
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import {
  CallToolRequestSchema,
  GetPromptRequestSchema,
  ListPromptsRequestSchema,
  ListResourcesRequestSchema,
  ListToolsRequestSchema,
  ReadResourceRequestSchema,
} from '@modelcontextprotocol/sdk/types.js'

const textSchema = { type: 'object' as const, properties: { text: { type: 'string' } }, required: ['text'] }

/** One white pixel. */
export const PICTURE =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGP4DwABAQEAG7buVgAAAABJRU5ErkJggg=='

/**
 * The order counts, since the cursor of the list is an index into this array.
 */
const tools = [
  {
    name: 'echo',
    description: 'Repeats a text',
    inputSchema: { ...textSchema, additionalProperties: false },
  },
  { name: 'environment', inputSchema: { type: 'object' as const, properties: { name: { type: 'string' } } } },
  { name: 'picture', inputSchema: { type: 'object' as const } },
  { name: 'odd.name', inputSchema: { type: 'object' as const } },
  {
    name: 'fetched-later',
    description: 'Keeps its answer until somebody asks for it',
    inputSchema: { type: 'object' as const },
    execution: { taskSupport: 'required' as const },
  },
  { name: 'crash', description: 'Ends the server', inputSchema: { type: 'object' as const } },
  { name: 'hang', description: 'Never answers', inputSchema: { type: 'object' as const } },
]
const learnt = { name: 'learnt', inputSchema: { type: 'object' as const } }

/**
 * Each call makes a server with its own list of tools, so what one session learns changes nothing
 * for another. `onHang` runs whenever the tool `hang` is called.
 */
export function createServer(onHang?: () => void): Server {
  const server = new Server(
    { name: 'test', version: '1.0.0' },
    { capabilities: { tools: { listChanged: true }, resources: {}, prompts: {} } },
  )
  let offered = tools
  // Lists one tool a page. The last page is empty and names itself as the next one, for ever.
  server.setRequestHandler(ListToolsRequestSchema, ({ params }) => {
    // The cursor is the index of the next tool as text; the first request has none and begins at
    // 0.
    const place = Number(params?.cursor ?? 0)
    // With `ENDLESS` set, each page has a new invented tool and a new cursor, so a client that
    // follows the cursors never comes to an end.
    if (process.env.ENDLESS) {
      const name = `tool-${place}`
      return { tools: [{ name, inputSchema: { type: 'object' } }], nextCursor: String(place + 1) }
    }
    // With the seven tools, place 6 gives `hang` and the cursor "7"; place 7 gives an empty page
    // and "7" again. Without `Math.min` the cursor would go on growing.
    return { tools: offered.slice(place, place + 1), nextCursor: String(Math.min(place + 1, offered.length)) }
  })
  server.setRequestHandler(
    CallToolRequestSchema,
    async ({ params: { name, arguments: input = {} } }, { signal }) => {
      // The list is exchanged before the notice is sent, so a client that asks again at once gets
      // the new one. The call then runs on to the end and answers "learn" like any other echo.
      if (name === 'echo' && input.text === 'learn') {
        offered = [learnt]
        await server.sendToolListChanged()
      }
      if (name === 'crash') {
        // This goes to the error stream, because over stdio the standard output carries the
        // protocol. The exit ends the whole process, with every other session in it.
        console.error('out of memory')
        process.exit(3)
      }
      if (name === 'hang') {
        onHang?.()
        // The promise settles only when the call is aborted; until then the client waits.
        return new Promise((resolve) => signal.addEventListener('abort', () => resolve({ content: [] })))
      }
      if (name === 'picture') {
        const picture = { type: 'image', data: PICTURE, mimeType: 'image/png' }
        return { content: [{ type: 'text', text: 'One white dot' }, picture] }
      }
      // A missing text is reported as a result with `isError`, not as an error of the protocol.
      // The message starts with the value of `TEST_KEY` if that is set, which shows whether the
      // variable has reached this process.
      if (name === 'echo' && !('text' in input))
        return {
          isError: true,
          content: [{ type: 'text', text: `${process.env.TEST_KEY ?? 'text'} is missing` }],
        }
      // A variable that is not set gives an empty text. Every tool without a branch above also
      // ends here and repeats its `text`.
      const text = name === 'environment' ? (process.env[String(input.name)] ?? '') : String(input.text)
      return { content: [{ type: 'text', text }] }
    },
  )
  server.setRequestHandler(ListResourcesRequestSchema, () => ({
    resources: [{ uri: 'test://notes', name: 'Notes', mimeType: 'text/plain' }],
  }))
  server.setRequestHandler(ReadResourceRequestSchema, ({ params: { uri } }) => ({
    contents: [{ uri, text: 'noted' }],
  }))
  server.setRequestHandler(ListPromptsRequestSchema, () => ({
    prompts: [{ name: 'greet', arguments: [{ name: 'who', required: true }] }],
  }))
  server.setRequestHandler(GetPromptRequestSchema, ({ params }) => ({
    messages: [{ role: 'user', content: { type: 'text', text: `Greet ${params.arguments?.who}` } }],
  }))
  return server
}

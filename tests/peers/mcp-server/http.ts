import { randomUUID } from 'node:crypto'
import { createServer as createHttpServer, type IncomingHttpHeaders } from 'node:http'
import { promisify } from 'node:util'
import { SSEServerTransport } from '@modelcontextprotocol/sdk/server/sse.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { listen, type OpenServer } from '../../support/listen.ts'
import { createServer } from './offer.ts'

export interface McpHttpServer extends OpenServer {
  /** The headers of the last request. */
  headers(): IncomingHttpHeaders
  /** Forgets all sessions, as after a restart. */
  forget(): void
  sessions(): number
  connections(): Promise<number>
  /** Whether the client has opened a stream for messages that are no answers. */
  isHeard(): boolean
  /** Whether the tool that never answers was called. */
  isHanging(): boolean
  /** Answers the next request with status 400 and these words. */
  refuseNext(reason: string): void
  /** From now on it wants a sign-in for each message, and answers all other requests with "not found". */
  lock(): void
}

/** Starts a server that speaks only one of the two HTTP transports. */
export async function startMcpHttpServer(speaks: 'streamable-http' | 'sse'): Promise<McpHttpServer> {
  const sessions = new Map<string, StreamableHTTPServerTransport | SSEServerTransport>()
  let headers: IncomingHttpHeaders = {}
  let isLocked = false
  let isHeard = false
  let isHanging = false
  let refusal: string | undefined
  const offer = () =>
    createServer(() => {
      isHanging = true
    })
  const server = createHttpServer(async (request, response) => {
    headers = request.headers
    isHeard ||= request.method === 'GET'
    if (isLocked) return response.writeHead(request.method === 'POST' ? 401 : 404).end()
    if (refusal && request.method === 'POST') {
      response.writeHead(400).end(refusal)
      refusal = undefined
      return
    }
    const { searchParams } = new URL(request.url ?? '', 'http://localhost')
    const id = headers['mcp-session-id'] ?? searchParams.get('sessionId')
    const known = sessions.get(String(id))
    if (known instanceof SSEServerTransport) return known.handlePostMessage(request, response)
    if (known) return known.handleRequest(request, response)
    if (speaks === 'sse' && request.method === 'GET') {
      const transport = new SSEServerTransport('/messages', response)
      sessions.set(transport.sessionId, transport)
      return offer().connect(transport)
    }
    if (speaks === 'sse' || id) return response.writeHead(speaks === 'sse' ? 405 : 404).end()
    const transport = new StreamableHTTPServerTransport({
      sessionIdGenerator: randomUUID,
      onsessioninitialized: (started) => void sessions.set(started, transport),
      onsessionclosed: (ended) => void sessions.delete(ended),
    })
    await offer().connect(transport)
    await transport.handleRequest(request, response)
  })
  // Without this, Node would soon close the connections that the client has forgotten, and no test would see them.
  server.keepAliveTimeout = 0
  return {
    ...(await listen(server)),
    headers: () => headers,
    forget: () => sessions.clear(),
    sessions: () => sessions.size,
    connections: promisify(server.getConnections.bind(server)),
    isHeard: () => isHeard,
    isHanging: () => isHanging,
    refuseNext(reason) {
      refusal = reason
    },
    lock() {
      isLocked = true
    },
  }
}

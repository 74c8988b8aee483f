/**
 * The loopback server behind the window: the page's files, and the socket of the channel. Whoever knows the
 * key of this start may use the channel; it stands in the address's fragment, which no request carries.
 */
import { createHash, randomBytes } from 'node:crypto'
import type { IncomingMessage, RequestListener, Server, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createServer } from '../http/node-http.ts'
import { admitPage } from './admit-page.ts'
import type { createChannel } from './channel.ts'
import { type PageSource, servePage } from './page.ts'
import { createPreviews, type Previews } from './previews/previews.ts'

export interface PageServer {
  /** The address that opens the application, with the key in it. */
  address: string
  origin: string
  previews: Previews
  close(): void
}

/** Pictures and documents cross as base64 text within one message. */
const LARGEST_MESSAGE = 1024 ** 3
/** The most that a page may send before it has proved that it knows the key. */
const LARGEST_GREETING = 20_000

export async function startPageServer(
  channel: Pick<ReturnType<typeof createChannel>, 'attach'>,
  { page, dataDir, ready = Promise.resolve() }: { page: PageSource; dataDir: string; ready?: Promise<void> },
): Promise<PageServer> {
  const key = randomBytes(24).toString('base64url')
  const answer = (request: IncomingMessage, response: ServerResponse) => {
    // Without this header, other pages could tell by loading something from here whether the application runs.
    response.setHeader('Cross-Origin-Resource-Policy', 'same-origin')
    if (request.headers.host === host) servePage(page, previews.origins, request, response)
    else if (previews.isFor(request)) void previews.serve(request, response)
    else response.writeHead(421).end()
  }
  const { port, servers } = await listen(answer, preferredPort(dataDir))
  const host = `127.0.0.1:${port}`
  const origin = `http://${host}`
  const previews = createPreviews(port, origin)

  // The window opens while the services start; its first request waits here.
  const sockets = ready.then(openSockets)
  servers[0].on('upgrade', async (request, socket, head) => {
    // Anybody may hang up at any moment, also a window that closes again while it waits.
    socket.on('error', () => socket.destroy())
    if (request.headers.host !== host || request.headers.origin !== origin) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
      return
    }
    const pages = await sockets
    pages.handleUpgrade(request, socket, head, (page) => {
      let received = 0
      const count = (piece: Buffer) => {
        received += piece.length
        if (received > LARGEST_GREETING) socket.destroy()
      }
      socket.on('data', count)
      admitPage(page, key, (arrival) => {
        socket.off('data', count)
        channel.attach(page, arrival)
      })
    })
  })

  return {
    address: `${origin}/#key=${key}`,
    origin,
    previews,
    close() {
      void sockets.then(({ clients }) => {
        for (const client of clients) client.terminate()
      })
      for (const server of servers) {
        server.close()
        server.closeAllConnections()
      }
    },
  }
}

/** `ws` takes as long to load as the rest of this folder, so it is loaded while the window is on its way. */
async function openSockets() {
  const { WebSocketServer } = await import('ws')
  return new WebSocketServer({ noServer: true, maxPayload: LARGEST_MESSAGE, perMessageDeflate: false })
}

/**
 * The page's local storage belongs to its address, so the same user gets the same port at every start as
 * long as it is free.
 */
function preferredPort(dataDir: string): number {
  return 42_000 + (createHash('sha256').update(dataDir).digest().readUInt16BE() % 6000)
}

/**
 * Browsers look for names below "localhost" at the IPv6 address too, where nobody else may listen. The first of the
 * servers has the IPv4 address.
 */
async function listen(
  answer: RequestListener,
  port: number,
): Promise<{ port: number; servers: [Server, Server] }> {
  const servers: [Server, Server] = [createServer(answer), createServer(answer)]
  try {
    await listenAt(servers[0], port, '127.0.0.1')
    const { port: given } = servers[0].address() as AddressInfo
    await listenAt(servers[1], given, '::1').catch((error: NodeJS.ErrnoException) => {
      // A machine without IPv6 says that the address does not exist.
      if (error.code === 'EADDRINUSE') throw error
    })
    return { port: given, servers }
  } catch (error) {
    servers[0].close()
    const { code = '' } = error as NodeJS.ErrnoException
    if (code !== 'EADDRINUSE' && !(port && code === 'EACCES')) throw error
    return listen(answer, 0)
  }
}

function listenAt(server: Server, port: number, host: string): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject).listen({ port, host, ipv6Only: true }, resolve)
  })
}

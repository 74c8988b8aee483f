/**
 * The loopback server behind the window: the page's files, and the socket of the channel. Whoever knows the
 * key of this start may use the channel; it stands in the address's fragment, which no request carries.
 */
import { createHash, randomBytes } from 'node:crypto'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'
import { createServer } from '../http/node-http.ts'
import { admitPage } from './admit-page.ts'
import type { createChannel } from './channel.ts'
import { type PageSource, servePage } from './page.ts'

export interface PageServer {
  /** Opens the application, key included. */
  address: string
  origin: string
  close(): void
}

/** Pictures and documents cross as base64 text within one message. */
const LARGEST_MESSAGE = 1024 ** 3
/** Until a page has proved itself, it gets no more than this across. */
const LARGEST_GREETING = 20_000

export async function startPageServer(
  channel: Pick<ReturnType<typeof createChannel>, 'attach'>,
  { page, dataDir, ready }: { page: PageSource; dataDir: string; ready?: Promise<void> },
): Promise<PageServer> {
  const key = randomBytes(24).toString('base64url')
  const server = createServer((request, response) => {
    if (request.headers.host !== host) response.writeHead(421).end()
    else servePage(page, request, response)
  })
  const port = await listen(server, preferredPort(dataDir))
  const host = `127.0.0.1:${port}`
  const origin = `http://${host}`

  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: LARGEST_MESSAGE,
    perMessageDeflate: false,
  })
  server.on('upgrade', async (request, socket, head) => {
    // Anybody may hang up at any moment, also a window that closes again while it waits.
    socket.on('error', () => socket.destroy())
    if (request.headers.host !== host || request.headers.origin !== origin) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
      return
    }
    // The window opens while the services start; its first request waits here.
    await ready
    sockets.handleUpgrade(request, socket, head, (page) => {
      let received = 0
      const count = (piece: Buffer) => {
        received += piece.length
        if (received > LARGEST_GREETING) socket.destroy()
      }
      socket.on('data', count)
      admitPage(page, key, (after) => {
        socket.off('data', count)
        channel.attach(page, after)
      })
    })
  })

  return {
    address: `${origin}/#key=${key}`,
    origin,
    close() {
      for (const client of sockets.clients) client.terminate()
      server.close()
      server.closeAllConnections()
    },
  }
}

/**
 * The page's local storage belongs to its address, so the same user gets the same port at every start as
 * long as it is free.
 */
function preferredPort(dataDir: string): number {
  return 42_000 + (createHash('sha256').update(dataDir).digest().readUInt16BE() % 6000)
}

function listen(server: Server, port: number): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (port && (error.code === 'EADDRINUSE' || error.code === 'EACCES')) resolve(listen(server, 0))
      else reject(error)
    })
    server.listen(port, '127.0.0.1', () => resolve((server.address() as AddressInfo).port))
  })
}

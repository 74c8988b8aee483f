/**
 * A small forward proxy. It finds every host on this machine, so that a test can use names which exist
 * nowhere: without the proxy their requests fail.
 */
import { once } from 'node:events'
import { createServer, request as requestHttp } from 'node:http'
import { type AddressInfo, connect } from 'node:net'

export interface ForwardProxy {
  address: string
  /** What it was asked for: `GET http://…`, or `CONNECT host:port`. */
  asked: string[]
  close(): Promise<void>
}

export async function startProxy({ password }: { password?: string } = {}): Promise<ForwardProxy> {
  const asked: string[] = []
  const expected = password && `Basic ${Buffer.from(`user:${password}`).toString('base64')}`

  const server = createServer((incoming, response) => {
    asked.push(`${incoming.method} ${incoming.url}`)
    if (expected && incoming.headers['proxy-authorization'] !== expected) {
      response.writeHead(407).end()
      return
    }
    const { port, pathname, search } = new URL(incoming.url ?? '')
    const { method, headers } = incoming
    const options = { host: '127.0.0.1', port, path: pathname + search, method, headers }
    const forwarded = requestHttp(options, (answer) => {
      response.writeHead(answer.statusCode ?? 502, answer.headers)
      answer.on('data', (piece) => response.write(piece)).on('end', () => response.end())
    })
    forwarded.on('error', () => response.destroy())
    response.on('close', () => forwarded.destroy())
    incoming.pipe(forwarded)
  })

  server.on('connect', (incoming, client) => {
    asked.push(`CONNECT ${incoming.url}`)
    if (expected && incoming.headers['proxy-authorization'] !== expected) {
      client.end('HTTP/1.1 407 Proxy Authentication Required\r\n\r\n')
      return
    }
    const target = connect(Number(incoming.url?.split(':').at(-1)), '127.0.0.1', () => {
      client.write('HTTP/1.1 200 Connection Established\r\n\r\n')
      client.pipe(target).pipe(client)
    })
    target.on('error', () => client.destroy())
    client.on('error', () => target.destroy())
    client.on('close', () => target.destroy())
  })

  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  return {
    address: `http://${password ? `user:${password}@` : ''}127.0.0.1:${port}`,
    asked,
    async close() {
      server.close()
      server.closeAllConnections()
      await once(server, 'close')
    },
  }
}

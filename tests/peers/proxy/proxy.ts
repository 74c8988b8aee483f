/**
 * A small forward proxy. It finds every host on this machine, so that a test can use names which exist
 * nowhere: without the proxy their requests fail.
 */
import { createServer, request as requestHttp } from 'node:http'
import { connect } from 'node:net'
import { listen, type OpenServer } from '../../support/listen.ts'

export interface ForwardProxy extends OpenServer {
  /** What it was asked for: `GET http://…`, or `CONNECT host:port`. */
  asked: string[]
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

  const { address, close } = await listen(server)
  return { address: password ? address.replace('//', `//user:${password}@`) : address, asked, close }
}

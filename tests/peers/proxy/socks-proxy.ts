/** A SOCKS proxy, version 5, that wants a login. It finds every host on this machine, as `proxy.ts` does. */
import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import type { ForwardProxy } from './proxy.ts'

export async function startSocksProxy(): Promise<ForwardProxy> {
  const asked: string[] = []
  const sockets = new Set<Socket>()
  const serve = async (client: Socket) => {
    const next = async () => ((await once(client, 'data')) as [Buffer])[0]
    if (!(await next()).subarray(2).includes(2)) return client.end(Uint8Array.of(5, 255))
    client.write(Uint8Array.of(5, 2))
    const isUser = String((await next()).subarray(1)) === '\x04user\x08password'
    client.write(Uint8Array.of(1, isUser ? 0 : 1))
    const wish = await next()
    // The request has to hold a name and no number: only this proxy knows where the name leads.
    const name = String(wish.subarray(5, -2))
    const port = wish.readUInt16BE(wish.length - 2)
    asked.push(`CONNECT ${name}:${port}`)
    const target = connect(port, '127.0.0.1', () => {
      // The protocol allows an answer in two pieces, so this one comes in two.
      client.write(Uint8Array.of(5, 0, 0))
      setTimeout(() => {
        client.write(Uint8Array.of(1, 127, 0, 0, 1, 0, 0))
        client.pipe(target).pipe(client)
      }, 10)
    })
    target.on('error', () => client.destroy())
    client.on('close', () => target.destroy())
  }
  const server = createServer((client) => {
    sockets.add(client.on('error', () => undefined))
    serve(client).catch(() => client.destroy())
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    address: `socks5://user:password@127.0.0.1:${(server.address() as AddressInfo).port}`,
    asked,
    async close() {
      server.close()
      for (const socket of sockets) socket.destroy()
      await once(server, 'close')
    },
  }
}

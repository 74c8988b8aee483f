/** A way to a server on this machine that is as long as one to another continent. */
import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'

export interface LongWay {
  port: number
  close(): Promise<void>
}

/** Leads to `port`, with a delay of `thereAndBack` milliseconds for both directions together. */
export async function startLongWay(port: number, thereAndBack: number): Promise<LongWay> {
  const sockets = new Set<Socket>()
  const lead = (from: Socket, to: Socket) => {
    sockets.add(from)
    from.setNoDelay(true)
    from.on('data', (piece) => setTimeout(() => to.write(piece), thereAndBack / 2))
    from.on('error', () => undefined)
    from.on('close', () => {
      sockets.delete(from)
      setTimeout(() => to.destroy(), thereAndBack / 2)
    })
  }
  const server = createServer((near) => {
    const far = connect(port, '127.0.0.1')
    lead(near, far)
    lead(far, near)
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    port: (server.address() as AddressInfo).port,
    async close() {
      server.close()
      for (const socket of sockets) socket.destroy()
      await once(server, 'close')
    },
  }
}

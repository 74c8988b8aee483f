import { once } from 'node:events'
import type { AddressInfo, Server } from 'node:net'

/**
 * Ports that were used before. The system gives them again, but a server there with another key would be refused by whoever
 * knows the first one.
 */
const given = new Set<number>()

export async function listenOnNewPort(server: Server): Promise<number> {
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  if (!given.has(port)) {
    given.add(port)
    return port
  }
  server.close()
  await once(server, 'close')
  return listenOnNewPort(server)
}

import { once } from 'node:events'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface OpenServer {
  address: string
  /** Hangs up on whoever is still connected. */
  close(): Promise<void>
}

/** Opens a server for this machine alone, on a free port unless one is given. */
export async function listen(server: Server, port = 0): Promise<OpenServer> {
  server.listen(port, '127.0.0.1')
  await once(server, 'listening')
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close() {
      server.close()
      server.closeAllConnections()
      await once(server, 'close')
    },
  }
}

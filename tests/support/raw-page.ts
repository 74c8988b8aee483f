import { once } from 'node:events'
import { WebSocket } from 'ws'
import { createNonce, prove } from '#shared/channel/handshake.ts'

/** Connects as the page does, and gives the test the bare socket: it may also stop reading, like a page that hangs. */
export async function openRawPage(address: string): Promise<WebSocket> {
  const { origin, host: place, hash } = new URL(address)
  const socket = new WebSocket(`ws://${place}`, { origin })
  await once(socket, 'open')
  const page = createNonce()
  socket.send(JSON.stringify({ nonce: page }))
  const [greeting] = await once(socket, 'message')
  const { nonce: host } = JSON.parse(String(greeting))
  const proof = await prove(hash.slice('#key='.length), 'page', { page, host })
  socket.send(JSON.stringify({ proof, after: null }))
  await once(socket, 'message')
  return socket
}

/** One WebSocket connection to a platform or relay, from its opening to its end. Whoever needs another one opens it anew. */
import { WebSocket } from 'ws'
import { readForeignJson } from '../foreign-json.ts'
import { withSystemCertificates } from '../http/certificates.ts'
import { tellOfScript } from '../http/find-proxy.ts'
import { systemAgentFor } from '../http/system-agent.ts'
import { warnOfUnread } from './failures.ts'

const LONGEST_OPENING_MS = 15_000
const BETWEEN_PINGS_MS = 15_000
/** A message of a chat is small, and its pictures come another way. */
const LARGEST_MESSAGE = 16 * 1024 * 1024

export interface OpenSocket {
  send(message: object): void
  end(): void
  closed: Promise<{ code: number; reason: string }>
}

/** After the machine has slept, or left its network, a connection may look open for long although nobody is there. */
export function endWhenSilent(socket: WebSocket): void {
  let isHeard = true
  const hear = () => {
    isHeard = true
  }
  const pings = setInterval(() => {
    if (!isHeard) return socket.terminate()
    isHeard = false
    if (socket.readyState === WebSocket.OPEN) socket.ping()
  }, BETWEEN_PINGS_MS)
  socket.on('pong', hear)
  socket.on('message', hear)
  socket.on('close', () => clearInterval(pings))
}

export const openSocket = (...how: Parameters<typeof openOnce>): Promise<OpenSocket> =>
  withSystemCertificates(() => openOnce(...how)).catch(tellOfScript)

function openOnce(
  address: string,
  signal: AbortSignal,
  onMessage: (message: unknown, socket: OpenSocket) => void,
): Promise<OpenSocket> {
  const socket = new WebSocket(address, {
    agent: systemAgentFor(address),
    handshakeTimeout: LONGEST_OPENING_MS,
    maxPayload: LARGEST_MESSAGE,
  })
  const { promise: closed, resolve: close } = Promise.withResolvers<{ code: number; reason: string }>()
  const end = () => socket.terminate()
  const open: OpenSocket = { send: (message) => socket.send(JSON.stringify(message)), end, closed }
  endWhenSilent(socket)

  return new Promise((resolve, reject) => {
    // Without a listener, an error that comes after the connection has ended would take the host along.
    socket.on('error', reject)
    socket.on('open', () => resolve(open))
    socket.on('message', (data) => {
      const message = readForeignJson(String(data))
      if (typeof message !== 'object' || !message) return
      try {
        onMessage(message, open)
      } catch (error) {
        // Thrown on, the error would leave the socket open and deaf.
        warnOfUnread(error)
      }
    })
    socket.on('close', (code, reason) => {
      signal.removeEventListener('abort', end)
      reject(new Error('The connection was closed before it was open.'))
      close({ code, reason: String(reason) })
    })
    signal.addEventListener('abort', end)
    if (signal.aborted) end()
  })
}
